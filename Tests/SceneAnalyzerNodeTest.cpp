#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "TestCamera.h"

namespace {

using namespace Simulation;

TEST(SceneAnalyzerNode, First) {
  Scene scene = BuiltInScene();
  TestCamera camera(scene.camera);
  xn::SceneAnalyzer analyzer;
  ASSERT_EQ(analyzer.Create(camera.context), XN_STATUS_OK);
  xn::SceneMetaData labels;
  for (int i = 0; i < 150; ++i) {
    const Frame& frame = scene.Render(i);
    camera.Show(frame);
    analyzer.GetMetaData(labels);
    int seen = 0, both = 0, any = 0;
    for (size_t p = 0; p < frame.depth.size(); ++p) {
      seen += labels.Data()[p] != 0;
      both += labels.Data()[p] != 0 && frame.labels[p] != 0;
      any += labels.Data()[p] != 0 || frame.labels[p] != 0;
    }
    XnPlane3D floor = {};
    const XnStatus status = analyzer.GetFloor(floor);
    printf("%d id %u truth %d seen %d iou %.3f floor %x y %.0f n %.2f\n", i, labels.FrameID(), frame.people[0].pixels,
           seen, any ? double(both) / any : 0, status, floor.ptPoint.Y, floor.vNormal.Y);
  }
}

}  // namespace
