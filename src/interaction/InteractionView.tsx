import { observer } from "mobx-react-lite";
import type { Interaction } from "./Interaction.ts";
import { MemberCardView } from "./member/MemberCardView.tsx";
import { WidgetCardView } from "./widget/WidgetCardView.tsx";

/** Whatever is open over the widgets of a dashboard. */
export const InteractionView = observer(function InteractionView(props: {
  interaction: Interaction;
}) {
  const { memberCard, widgetCard } = props.interaction;
  if (memberCard) return <MemberCardView card={memberCard} />;
  return widgetCard && <WidgetCardView card={widgetCard} />;
});
