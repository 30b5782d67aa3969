import { observer } from "mobx-react-lite";
import { DialogCardView } from "../explorer/DialogCardView.tsx";
import { FilterPanelView } from "../filters/FilterPanelView.tsx";
import { HeaderCardView } from "./header/HeaderCardView.tsx";
import type { Interaction } from "./Interaction.ts";
import { MemberCardView } from "./member/MemberCardView.tsx";
import { MemberSearchCard } from "./search/MemberSearchPage.tsx";
import { WidgetCardView } from "./widget/WidgetCardView.tsx";

/** Whatever is open over the widgets of a dashboard. */
export const InteractionView = observer(function InteractionView(props: {
  interaction: Interaction;
}) {
  const { dialogCard, filterPanel, headerCard, isHelpOpen, memberCard, memberSearch, widgetCard } =
    props.interaction;
  if (filterPanel) return !isHelpOpen && <FilterPanelView filters={filterPanel} />;
  if (dialogCard) return <DialogCardView card={dialogCard} />;
  if (headerCard) return <HeaderCardView card={headerCard} />;
  if (memberCard) return <MemberCardView card={memberCard} />;
  if (memberSearch) return <MemberSearchCard search={memberSearch} />;
  return widgetCard && <WidgetCardView card={widgetCard} />;
});
