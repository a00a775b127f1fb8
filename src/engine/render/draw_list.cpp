#include "engine/render/draw_list.h"

#include <bit>

namespace engine {

constexpr int TableWidth = 1024;  // as the shaders have it
constexpr int PlaceRows = 3, LookRows = sizeof(SurfaceLook) / sizeof(Vec4);

bool DrawTable::Add(const DrawItem& item, bool withLooks, std::vector<DrawRun>& runs, bool mayJoin) {
  const Surfaces::Part& part = *item.Part;
  const DrawRun* last = mayJoin && !runs.empty() ? &runs.back() : nullptr;
  const bool joins = last && last->Shape == item.Shape && last->Part->Group == part.Group &&
                     last->Part->First == part.First && last->Part->Count == part.Count &&
                     last->Opacity == item.Opacity;
  const int looks = withLooks ? part.Count * LookRows : 0;
  if (!joins)
    runs.push_back({item.Shape, &part, 0, item.Distance, int(m_Rows.size()), PlaceRows + looks, item.Opacity});
  ++runs.back().Count;
  runs.back().Distance = std::min(runs.back().Distance, item.Distance);

  const auto& [x, y, z, t] = item.Place->Matrix.Columns;
  const Vec4 place[PlaceRows] = {{x.x, y.x, z.x, t.x}, {x.y, y.y, z.y, t.y}, {x.z, y.z, z.z, t.z}};
  m_Rows.insert(m_Rows.end(), place, place + PlaceRows);
  auto* first = reinterpret_cast<const Vec4*>(item.Looks->LooksOf(part));
  m_Rows.insert(m_Rows.end(), first, first + looks);
  return joins;
}

void DrawTable::Upload() {
  const int lines = (int(m_Rows.size()) + TableWidth - 1) / TableWidth;
  m_Rows.resize(size_t(lines * TableWidth));
  m_Turn = (m_Turn + 1) % std::size(m_Textures);
  Shared<Texture>& texture = m_Textures[m_Turn];
  if (!texture || texture->Height() < lines)
    texture =
        Texture::Create(TableWidth, int(std::bit_ceil(unsigned(lines))), nullptr, {.Smooth = false, .Floats = true});
  texture->Update(0, 0, TableWidth, lines, m_Rows.data());
}

void DrawTable::Draw(const DrawRun& run, Shader& shader, const DrawState& state) {
  const Geometry* geometry = run.Shape->Upload();
  if (!geometry) return;
  const auto& slots = run.Shape->DrawOrder();
  const Mesh::DrawnSlot &first = slots[size_t(run.Part->First)], &last = (&first)[run.Part->Count - 1];
  shader.SetTexture("uTable", *m_Textures[m_Turn], 4);
  shader.Set("uRun", Vec4{float(run.Start), float(run.Stride), float(run.Part->First), run.Opacity});
  device.Draw(shader, *geometry, state, first.First, last.First + last.Count - first.First, run.Count);
}

}  // namespace engine
