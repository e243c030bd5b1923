/*
 * Reads one frame of skeletons, record by record, and reports failure as soon as a value is
 * missing.
 */
#include "Research/NewFeatureExtraction/Records/SKOutput.h"

bool SKOutput::GetFrame() {
  m_records.clear();
  uint32_t recordCount;
  if (!Get(recordCount)) return false;
  // The counts may be anything: the lists grow with what is really there.
  for (uint32_t i = 0; i < recordCount; ++i) {
    // The record is added before it is read, so a failed frame keeps its incomplete last one.
    Record& record = m_records.emplace_back();
    uint32_t unused, itemCount;
    if (!Get(record.id) || !Get(unused) || !Get(itemCount)) return false;
    for (uint32_t j = 0; j < itemCount; ++j) {
      Item& item = record.items.emplace_back();
      for (double* value :
           {&item.first[0], &item.first[1], &item.first[2], &item.second[0], &item.second[1], &item.second[2]})
        if (!Get(*value)) return false;
    }
  }
  return true;
}
