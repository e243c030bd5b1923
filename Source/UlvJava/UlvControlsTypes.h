/*
 * Defines the records and function types by which the control library reports to the bridge. Each
 * callback ends with the context given at registration and returns nothing, so a listener's
 * failure cannot be reported through it. Records, points and texts come as pointers, which the
 * bridge turns into Java objects before the callback returns.
 */
#pragma once

#include <XnStatus.h>
#include <XnTypes.h>

/* What the control library hands to its callbacks. Plain C, like the rest of its interface. */

typedef struct HandPointRecord {
  XnPoint3D Position;
  XnUInt32 Id;
  /* Not passed on to Java, but it holds the place of four bytes: Time lies at offset 20 and
     Confidence at 24, after 12 bytes of Position and 4 of Id. */
  XnUInt32 Reserved;
  XnFloat Time;
  XnFloat Confidence;
} HandPointRecord;

typedef struct CircleRecord {
  XnPoint3D Center;
  XnFloat Radius;
} CircleRecord;

typedef void(XN_CALLBACK_TYPE* UlvEventCallback)(void* context);
typedef void(XN_CALLBACK_TYPE* UlvLongCallback)(XnUInt64 value, void* context);
typedef void(XN_CALLBACK_TYPE* UlvUnsignedCallback)(XnUInt32 value, void* context);
typedef void(XN_CALLBACK_TYPE* UlvHandPointCallback)(const HandPointRecord* hand, void* context);
typedef void(XN_CALLBACK_TYPE* UlvHandPointAndPointCallback)(const HandPointRecord* hand, const XnPoint3D* point,
                                                             void* context);
/* The id comes first and is signed here, unlike the Id in the record; both reach Java as an int. */
typedef void(XN_CALLBACK_TYPE* UlvHandPointReplaceCallback)(XnInt32 id, const HandPointRecord* hand, void* context);
typedef void(XN_CALLBACK_TYPE* UlvFloatCallback)(XnFloat value, void* context);
typedef void(XN_CALLBACK_TYPE* UlvTwoFloatsCallback)(XnFloat first, XnFloat second, void* context);
typedef void(XN_CALLBACK_TYPE* UlvTwoIntsCallback)(XnInt32 first, XnInt32 second, void* context);
typedef void(XN_CALLBACK_TYPE* UlvThreeIntsCallback)(XnInt32 first, XnInt32 second, XnInt32 third, void* context);
typedef void(XN_CALLBACK_TYPE* UlvPointCallback)(const XnPoint3D* point, void* context);
typedef void(XN_CALLBACK_TYPE* UlvFocusProgressCallback)(const XnChar* focus, const XnPoint3D* point, XnFloat progress,
                                                         void* context);
typedef void(XN_CALLBACK_TYPE* UlvIntAndFloatCallback)(XnInt32 first, XnFloat second, void* context);
typedef void(XN_CALLBACK_TYPE* UlvIntAndTwoFloatsCallback)(XnInt32 first, XnFloat second, XnFloat third, void* context);
typedef void(XN_CALLBACK_TYPE* UlvCircleCallback)(XnFloat times, XnBool confident, const CircleRecord* circle,
                                                  void* context);
/* The mirror image of UlvIntAndFloatCallback. The order makes it a type of its own, and
   trampolines are found by type. */
typedef void(XN_CALLBACK_TYPE* UlvFloatAndIntCallback)(XnFloat first, XnInt32 second, void* context);
