// A text about everything in one model file, as the file has it and not as the scene changed it.
#include <algorithm>

#include "base/format.h"
#include "engine/physics/shapes.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/node.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/selection/selection_properties.h"
#include "game/scene/entity_list.h"

namespace {

// Walks depth first and appends each code the first time a face carries it, so the order of the
// text follows the order of the tree. The linear search of the list is what keeps codes unique.
// With whole_tree false the walk ends at the node itself.
void CollectMaterials(const s_NOD* nod, bool whole_tree, std::vector<u16>* codes) {
  // The three collision kinds count by their kind alone, an ordinary object just when its flag
  // makes it part of the level collision.
  const bool solid = nod->kind == NK_COLLISION || nod->kind == NK_WALK_COLLISION || nod->kind == NK_MISSILE_COLLISION ||
                     (nod->kind == NK_OBJECT && nod->flags & NF_LEVEL_COLLISION);
  if (solid && nod->cfaces)
    for (const c_cface& face : *nod->cfaces)
      if (face.mat && !std::ranges::count(*codes, face.mat->code)) codes->push_back(face.mat->code);
  if (!whole_tree) return;
  for (const s_NOD* child : nod->children) CollectMaterials(child, true, codes);
}

std::string Materials(const s_NOD* nod, bool whole_tree) {
  std::vector<u16> codes;
  CollectMaterials(nod, whole_tree, &codes);
  std::string text;
  // A code packs two characters, the low byte first: 0x4241 prints as "AB". The comma is left out
  // while the text is still empty.
  for (const u16 code : codes) text += FMT_Text("%s%c%c", text.empty() ? "" : ",", code & 255, code >> 8);
  return text.empty() ? "None." : text;
}

const char* TypeName(u32 kind) {
  static constexpr std::pair<u32, const char*> NAMES[] = {
      {NK_OBJECT, "Object"},
      {NK_COLLISION, "Coll. object"},
      {NK_DUMMY, "Dummy"},
      {NK_WALK_COLLISION, "Walk-collobject"},
      {NK_MISSILE_COLLISION, "Missile-collobject"},
      {NK_SECTOR, "Sector"},
      {NK_PORTAL, "Portal"},
      {NK_OCCLUDER, "Occluder"},
  };
  // A kind that is not in the table gets the marked error text, so the report still has a line for
  // that node.
  for (const auto& [known, name] : NAMES)
    if (known == kind) return name;
  return "Unknown <------ ERROR !";
}

// Builds the report line by line in one string. Model writes the root and then hands over to
// Children, which calls itself for each level of the tree and Object for nodes with something to
// draw.
class c_Report {
 public:
  std::string text;

  // The root's materials cover the whole tree. The background, billboard and distance switches are
  // written for the root and not repeated for its children.
  void Model(const s_NOD* root, const char* file) {
    Line("  Col. Mats: %s", Materials(root, true));
    Line("+Entity name: %s", root->dev_name);
    Line("  File name: %s", file);
    ClipDistance(root);
    Switch("Background", root->flags & NF_BACKGROUND);
    Switch("BillboardXZ", root->flags & NF_BILLBOARD);
    Switch("BillboardZ", root->flags & NF_BILLBOARD_Z);
    Switch("No Dist. Limit", root->flags & NF_NO_DISTANCE_LIMIT);
    Children(root);
  }

 private:
  // Indents two spaces for each level. Children raises it on entry and lowers it before it
  // returns, so siblings line up; an early return between the two would shift the rest of the
  // report.
  size_t depth = 0;

  void Line(const char* format, const auto&... values) {
    // The indent stays outside the format text. Windows edit controls need the carriage return as
    // well as the line feed to break a line.
    text += std::string(depth * 2, ' ') + FMT_Text(format, values...) + "\r\n";
  }
  void Switch(const char* name, bool on) { Line("  %s: %s", name, on ? "TRUE" : "FALSE"); }
  void ClipDistance(const s_NOD* nod) {
    // The node keeps the square of its distance, so 2500 prints as 50.00. Zero stands for no
    // limit.
    Line("  Clip dist.: %.2f%s", std::sqrt(nod->clip2), nod->clip2 == 0 ? " (no clipping)" : "");
  }

  void Children(const s_NOD* parent) {
    depth++;
    for (const s_NOD* nod : parent->children) {
      Line("+Subentity name: %s", nod->dev_name);
      ClipDistance(nod);
      Line("  Node Type: %s", TypeName(nod->kind));
      // The node's own object is preferred and the template stands in when there is none. A node
      // with neither has no object lines.
      if (const I3D_obj* obj = nod->obj ? nod->obj : nod->obj_tpl) Object(*obj);
      if (nod->kind == NK_WALK_COLLISION || nod->kind == NK_MISSILE_COLLISION) {
        Line("  NumFaces: %d", nod->cfaces ? nod->cfaces->size() : 0);
        Line("  Flags: %x", nod->flags);
        // Asks for this node alone, because its children write their own lines on the way down.
        Line("  ColMats: %s", Materials(nod, false));
      }
      Children(nod);
    }
    depth--;
  }

  void Object(const I3D_obj& obj) {
    constexpr float UNLIMITED = 3e38f;
    Line("  Dirlight multiplier: %.2f", obj.lgt_a);
    Line("  Ambient multiplier: %.2f", obj.lgt_b);
    Switch("Dynamic object", obj.flags & I3D_OBJ_DYNAMIC);
    Switch("Apply SHM shadow", obj.flags & I3D_OBJ_APPLY_SHADOW_MAP);
    Switch("Compute LM", obj.flags & I3D_OBJ_LIGHTMAPS);
    Line("  LM Density: %.2f , %.2f , %.2f", obj.density[0], obj.density[1], obj.density[2]);
    Switch("No smooth", obj.flags & I3D_OBJ_NO_SMOOTHING);
    Switch("Cast shadow", obj.flags & I3D_OBJ_SHADOW);
    Line("  Intensity : %.2f", static_cast<float>(obj.Cast()));
    Switch("Cast SHM shadow ", obj.flags & I3D_OBJ_MAP_SHADOW);
    Switch("For LM comp only ", obj.flags & I3D_OBJ_ONLY_LIGHTMAPS);
    // The distances are squares too: 900 prints as 30.00, and a value of 3e38 or more as Infinity.
    // Without a LOD table the loop does not run and both switches below read FALSE.
    for (u32 i = 0; obj.lod && i < obj.lod->count; i++) {
      const float squared = obj.lod->dist2[i];
      Line("  LOD[%d] Dist.: %s", i, squared < UNLIMITED ? FMT_Text("%.2f", std::sqrt(squared)) : "Infinity");
    }
    Switch("No LOD alpha ", obj.lod && obj.lod->sw & 1);
    Switch("Last LOD alpha ", obj.lod && obj.lod->sw & 2);
  }
};

// The cached model is what every entity of the file began as.
iptr ED_BESINFO_DlgProc(s_WND* dlg, u32 msg, uptr w, iptr l) {
  constexpr int TEXT = 1052;
  if (msg == WM_COMMAND && (LoWord(w) == IDOK || LoWord(w) == IDCANCEL)) EndDialog(dlg, 0);
  // The text is built once, while the dialog opens; that is the message in which l carries the
  // file name.
  if (msg != WM_INITDIALOG) return 0;
  const char* file = reinterpret_cast<const char*>(l);
  c_Report report;
  if (const s_NOD* model = ED_ent_list.FindLoadedBES(file)) report.Model(model, file);
  SetDlgItemText(dlg, TEXT, report.text.c_str());
  SetFocus(GetDlgItem(dlg, IDOK));
  // Returning zero from WM_INITDIALOG tells Windows to leave the focus on the button chosen here.
  return 0;
}

}  // namespace

void GAM_ED_ShowBESinfo() {
  // The report covers one model, so an empty or a multiple selection does nothing.
  if (ED_selection.entries.size() != 1) return;
  const s_ED_SelItem entry = ED_selection.entries[0];
  if (entry.Node()->kind != NK_MODEL && entry.Node()->kind != NK_OBJECT) return;
  ED_RunDialog("#195", ED_BESINFO_DlgProc, ED_ent_list.Get(entry.entity)->bes.data());
}
