import { observer } from "mobx-react-lite";
import type { Interaction } from "./Interaction.ts";
import { WidgetCardView } from "./widget/WidgetCardView.tsx";

/** Whatever is open over the widgets of a dashboard. */
export const InteractionView = observer(function InteractionView(props: {
  interaction: Interaction;
}) {
  const { widgetCard } = props.interaction;
  return widgetCard && <WidgetCardView card={widgetCard} />;
});
