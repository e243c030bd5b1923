// Writes the files that are made from the table of native methods:
//
//   GenerateNatives NativeMethods.java|UlvControlsC.h|ExportedNatives.cpp|SimulatedControls.cpp <folder>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iostream>
#include <map>
#include <set>
#include <string>

#include "UlvJava/Natives/NativeTable.h"

namespace {

// Of a Java method or a function of the control library.
struct Parameter {
  std::string type;
  std::string name;
};

// A type of Java as the native interface writes it: in C++, and in the signature of a method.
struct JavaType {
  std::string_view jni;
  std::string_view signature;
};

// Cuts off a type argument before the lookup, so "OutArg<Long>" and "OutArg<Float>" both find
// "OutArg"; a type without one is looked up whole. A type that is not in the map makes at() throw,
// which ends the generator.
JavaType Describe(const std::string& type) {
  static const std::map<std::string, JavaType> types = {
      {"long", {"jlong", "J"}},
      {"int", {"jint", "I"}},
      {"float", {"jfloat", "F"}},
      {"boolean", {"jboolean", "Z"}},
      {"String", {"jstring", "Ljava/lang/String;"}},
      {"Object", {"jobject", "Ljava/lang/Object;"}},
      {"OutArg", {"jobject", "Lorg/OpenNI/OutArg;"}},
  };
  return types.at(type.substr(0, type.find('<')));
}

// "float x, float y" as a list.
std::vector<Parameter> Split(std::string_view text) {
  std::vector<Parameter> parameters;
  // Empty text gives an empty list. That is how UnusedFloat and Null add nothing to the Java side.
  while (!text.empty()) {
    const std::string_view one = text.substr(0, text.find(", "));
    // The name follows the last space, since a type can contain spaces itself: "const XnChar*
    // name" gives "const XnChar*" and "name".
    const size_t nameStart = one.rfind(' ') + 1;
    parameters.push_back({std::string(one.substr(0, nameStart - 1)), std::string(one.substr(nameStart))});
    // The last part has no separator behind it. For "float x, float y" the first round removes 7 +
    // 2 characters; the second has 7 left and must not remove 9.
    text.remove_prefix(std::min(text.size(), one.size() + 2));
  }
  return parameters;
}

// The parameters of all arguments; a name that several have gets a number.
std::vector<Parameter> Parameters(const Native& native, std::string_view ArgumentForm::*side) {
  std::vector<Parameter> parameters;
  // The member pointer picks the Java or the control text of each form, so both sides are split
  // and numbered by the same rules.
  for (const ArgumentForm& argument : native.arguments)
    std::ranges::move(Split(argument.*side), std::back_inserter(parameters));
  // Uses are counted before anything is renamed, so that the first of several equal names gets a
  // number too. The Box form's x, y, z, x, y, z becomes x1, y1, z1, x2, y2, z2, while a name used
  // once stays as it is.
  std::map<std::string, int> uses;
  std::map<std::string, int> numbers;
  for (const Parameter& parameter : parameters)
    ++uses[parameter.name];
  for (Parameter& parameter : parameters)
    if (uses[parameter.name] > 1) parameter.name += std::to_string(++numbers[parameter.name]);
  return parameters;
}

std::string Join(const std::vector<Parameter>& parameters, const std::function<std::string(const Parameter&)>& write,
                 std::string_view separator = ", ") {
  std::string text;
  for (const Parameter& parameter : parameters)
    text.append(text.empty() ? "" : separator).append(write(parameter));
  return text;
}

std::string Parenthesize(const std::string& text) {
  return std::string("(").append(text).append(")");
}

std::string Declaration(const Parameter& parameter) {
  return parameter.type + " " + parameter.name;
}

std::string JniDeclaration(const Parameter& parameter) {
  return std::string(Describe(parameter.type).jni) + " " + parameter.name;
}

// A method whose first argument is not the "long id" form creates an object. The text is compared,
// so a first argument "long value" counts as creating. The answer decides between an id and a
// status as result in all the generated files, and front() needs a row to have at least one
// argument.
bool CreatesObject(const Native& native) {
  return native.arguments.front().java != Id.java;
}

// The part of the method's name before its first underscore, or the whole name when it has none.
std::string_view Family(const Native& native) {
  return native.method.substr(0, native.method.find('_'));
}

// A function of the control library without its closing semicolon or body.
std::string ControlFunction(const Native& native) {
  return std::string(CreatesObject(native) ? "XnUInt64 " : "XnStatus ")
      .append(native.function)
      .append(Parenthesize(Join(Parameters(native, &ArgumentForm::control), Declaration)));
}

// Two methods can share a function.
std::vector<Native> ControlFunctions() {
  // Keeps the first row for each function, in the order of the table; the declaration is made from
  // that row's arguments alone. Without this the simulation would define a shared function twice.
  std::set<std::string_view> seen;
  std::vector<Native> functions;
  std::ranges::copy_if(Natives, std::back_inserter(functions),
                       [&](const Native& native) { return seen.insert(native.function).second; });
  return functions;
}

// JNI finds an exported function by its name, in which an underscore separates the parts. One
// inside the method's name is therefore written as _1: "A_B" becomes "A_1B". Nothing else is
// escaped, so names must keep to ASCII letters, digits and underscores.
std::string ExportedName(const Native& native) {
  std::string name = "Java_com_orvane_Velk_NativeMethods_";
  for (const char c : native.method)
    name += c == '_' ? "_1" : std::string(1, c);
  return name;
}

// The parameter types run together without a separator, followed by the result: an id and a float
// value give "(JF)I", a single String for a creating method gives "(Ljava/lang/String;)J".
std::string Signature(const Native& native) {
  const auto type = [](const Parameter& parameter) { return std::string(Describe(parameter.type).signature); };
  return Parenthesize(Join(Parameters(native, &ArgumentForm::java), type, "")) + (CreatesObject(native) ? "J" : "I");
}

// The bridge's function: Forward(env, function of the library, argument...).
std::string ForwardingCall(const Native& native) {
  // Names are numbered over the whole method, so they are taken from the complete list, and each
  // argument uses up as many as its own Java text has. Id followed by Box gives Long(id), Box(x1,
  // y1, z1, x2, y2, z2). A form without Java parameters uses none and becomes UnusedFloat() or
  // Null().
  const std::vector<Parameter> parameters = Parameters(native, &ArgumentForm::java);
  auto next = parameters.begin();
  std::string call = "Forward(env, " + std::string(native.function);
  for (const ArgumentForm& argument : native.arguments) {
    const auto end = next + static_cast<std::ptrdiff_t>(Split(argument.java).size());
    call.append(", ").append(argument.converter);
    call += Parenthesize(Join({next, end}, [](const Parameter& parameter) { return parameter.name; }));
    next = end;
  }
  return call + ")";
}

void WriteJavaClass(std::ostream& out) {
  out << R"(package com.orvane.Velk;

import org.OpenNI.OutArg;
import org.OpenNI.Point3D;

/**
 * The functions of the control library. Objects and registrations are known by their ids; an int result is the
 * library's status, 0 for success.
 *
 * <p>A callback goes to the method of the listener that has the given name and takes what the callback brings. Where
 * there is none, the NoSuchMethodError tells what it should take.
 */
public final class NativeMethods {
  static {
    System.loadLibrary("UlvJava");
  }

  private NativeMethods() {}
)";
  // A blank line is written where the family changes from one row to the next, so methods of a
  // family stand together only if their rows do.
  std::string_view family;
  for (const Native& native : Natives) {
    out << (Family(native) != family ? "\n" : "") << "  public static native "
        << (CreatesObject(native) ? "long " : "int ") << native.method << "("
        << Join(Parameters(native, &ArgumentForm::java), Declaration) << ");\n";
    family = Family(native);
  }
  out << "}\n";
}

void WriteControlsHeader(std::ostream& out) {
  out << "#pragma once\n\n#include \"UlvJava/UlvControlsTypes.h\"\n\n#ifdef __cplusplus\nextern \"C\" {\n#endif\n\n";
  for (const Native& native : ControlFunctions())
    out << ControlFunction(native) << ";\n";
  out << "\n#ifdef __cplusplus\n}\n#endif\n";
}

void WriteExportedNatives(std::ostream& out) {
  out << "#include \"UlvJava/Forward.h\"\n#include \"UlvJava/NativeMethodTable.h\"\n#include \"UlvControlsC.h\"\n"
         "#include \"com_orvane_Velk_NativeMethods.h\"\n\n";
  // Goes over the rows and not over ControlFunctions: Java methods that share a library function
  // still need an exported function each.
  for (const Native& native : Natives) {
    const std::vector<Parameter> parameters = Parameters(native, &ArgumentForm::java);
    // The comma after jclass is fixed, so a method needs at least one Java parameter.
    out << "JNIEXPORT " << (CreatesObject(native) ? "jlong" : "jint") << " JNICALL " << ExportedName(native)
        << "(JNIEnv* env, jclass, " << Join(parameters, JniDeclaration) << ") {\n  return " << ForwardingCall(native)
        << ";\n}\n\n";
  }
  // A const object at namespace scope would be local to its file; the extern declaration in the
  // included header makes this one visible to the library's loading code.
  out << "const std::vector<JNINativeMethod> NativeMethodTable = {\n";
  for (const Native& native : Natives) {
    out << "    NativeMethod(\"" << native.method << "\", \"" << Signature(native) << "\", " << ExportedName(native)
        << "),\n";
  }
  out << "};\n";
}

void WriteSimulatedControls(std::ostream& out) {
  out << "#include \"Simulation/UlvControlsC/ControlCall.h\"\n#include \"UlvControlsC.h\"\n\n";
  // The generated bodies only pass on their own name and arguments; what the simulation does with
  // them is left to CreateObject and CallObject.
  for (const Native& native : ControlFunctions()) {
    const std::vector<Parameter> parameters = Parameters(native, &ArgumentForm::control);
    out << ControlFunction(native) << " {\n  return " << (CreatesObject(native) ? "CreateObject" : "CallObject")
        << "(\"" << native.function << "\", "
        << Join(parameters, [](const Parameter& parameter) { return parameter.name; }) << ");\n}\n\n";
  }
}

}  // namespace

int main(int argc, char** argv) {
  const std::map<std::string, void (*)(std::ostream&)> writers = {
      {"NativeMethods.java", WriteJavaClass},
      {"UlvControlsC.h", WriteControlsHeader},
      {"ExportedNatives.cpp", WriteExportedNatives},
      {"SimulatedControls.cpp", WriteSimulatedControls},
  };
  // The count is checked first, so argv[1] is not looked up when it is missing. The name both
  // picks the writer and becomes the name of the file in the folder.
  if (argc != 3 || !writers.contains(argv[1])) {
    std::cerr << "usage: GenerateNatives <file> <folder>\n";
    return 1;
  }
  std::ofstream out(std::filesystem::path(argv[2]) / argv[1]);
  writers.at(argv[1])(out);
  // A stream that could not be opened or written stays in its failed state, so this one check
  // covers both and lets a build stop.
  return out.flush() ? 0 : 1;
}
