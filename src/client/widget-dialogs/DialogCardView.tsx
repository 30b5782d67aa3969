import { classNames } from "../../shared/ui/classNames.ts";
import { PanelView } from "../../shared/ui/panel/PanelView.tsx";
import type { DialogCard } from "./DialogCard.ts";
import { drawDialogPage } from "./dialogPages.tsx";

export function DialogCardView({ card }: { card: DialogCard }) {
  const { anchor, className, panel, widget } = card;
  return (
    <PanelView
      panel={panel}
      label={widget.title}
      target={anchor}
      className={classNames("widget-overlay", className)}
    >
      {drawDialogPage}
    </PanelView>
  );
}
