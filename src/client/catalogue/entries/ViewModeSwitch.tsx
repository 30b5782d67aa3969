import { Segments } from "../../../shared/ui/fields/Segments.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { ViewMode } from "../Catalogue.ts";

type Props = {
  /**
   * The `data-item-id` of the button for images side by side. `listId` is that of the button for one entry
   * per row.
   */
  gridId: string;
  listId: string;
  viewMode: ViewMode;
  onChange: (viewMode: ViewMode) => void;
};

/** Two buttons that switch a list between images side by side and one entry per row. */
export function ViewModeSwitch({ gridId, listId, viewMode, onChange }: Props) {
  const texts = useTexts();
  return (
    <Segments
      label={texts.IDS_BTN_VIEW_E}
      segments={[
        { value: gridId, text: texts.GRID_VIEW, icon: "gridg.svg" },
        { value: listId, text: texts.SHOW_LIST, icon: "listg.svg" },
      ]}
      value={viewMode === "grid" ? gridId : listId}
      onChange={(id) => onChange(id === gridId ? "grid" : "list")}
    />
  );
}
