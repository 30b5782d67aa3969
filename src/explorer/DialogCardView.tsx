import { PanelView } from "../ui/panel/PanelView.tsx";
import type { DialogCard } from "./DialogCard.ts";
import { drawDialogPage } from "./dialogPages.tsx";

export function DialogCardView({ card }: { card: DialogCard }) {
  const { anchor, panel, widget } = card;
  return (
    <PanelView panel={panel} label={widget.title} target={anchor} className="widget-overlay">
      {drawDialogPage}
    </PanelView>
  );
}
