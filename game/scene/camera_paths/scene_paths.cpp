/*
 * Stores the scene's camera paths in its file and reads them back, each as its full name, a byte
 * count and the bytes of its own format.
 */
#include "game/scene/camera_paths/scene_paths.h"

#include "base/bytes.h"
#include "engine/core/log.h"
#include "game/scene/camera_paths/camera_file.h"

std::vector<s_CAM_Line> CAM_lines;

// A path's own file has room for few letters of its name, and says at which frame the editor stands.
void CAM_WriteLines(s_ByteWriter* out) {
  out->U32(static_cast<u32>(CAM_lines.size()));
  for (const s_CAM_Line& line : CAM_lines) {
    // SetFrame moves the shown camera, so it works on a copy.
    c_CAM_Anim anim = *line.anim;
    anim.SetFrame(anim.start_frame);
    const std::vector<u8> bytes = CAM_ANM_Write(anim);
    out->TextZ(anim.name);
    out->U32(static_cast<u32>(bytes.size()));
    out->Block(bytes.data(), bytes.size());
  }
}

void CAM_ReadLines(s_ByteReader& in) {
  size_t read = 0;
  for (u32 left = in.Count(sizeof(u32)); left && !in.failed; left--) {
    const std::string name = in.TextZ();
    std::vector<u8> bytes(in.Count(1));
    in.Block(bytes.data(), bytes.size());
    auto anim = CAM_ANM_Read(bytes, true);
    if (!anim) {
      LG(LOG_ERROR, "Scene file: the camera path %s is damaged", name);
      continue;
    }
    anim->name = name;
    // Lines already there are reused and keep their object; surplus ones are dropped at the end.
    if (read == CAM_lines.size()) CAM_lines.emplace_back();
    CAM_lines[read++].anim = std::move(anim);
  }
  CAM_lines.resize(read);
}
