import { observer } from "mobx-react-lite";
import { SimpleHeader } from "../ui/headers/SimpleHeader.tsx";
import { PanelView } from "../ui/panel/PanelView.tsx";
import type { WidgetCard } from "./WidgetCard.ts";

export const WidgetCardView = observer(function WidgetCardView({ card }: { card: WidgetCard }) {
  const { anchor, panel, title } = card;
  return (
    <PanelView panel={panel} label={title} target={anchor} className="widget-overlay">
      {() => <SimpleHeader title={title} />}
    </PanelView>
  );
});
