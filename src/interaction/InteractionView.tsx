import { observer } from "mobx-react-lite";
import { DialogCardView } from "../explorer/DialogCardView.tsx";
import { FilterPanelView } from "../filters/FilterPanelView.tsx";
import { KnowledgePanelView } from "../knowledge/KnowledgePanelView.tsx";
import { HeaderCardView } from "./header/HeaderCardView.tsx";
import type { Interaction } from "./Interaction.ts";
import { MemberCardView } from "./member/MemberCardView.tsx";
import { MemberSearchCard } from "./search/MemberSearchPage.tsx";
import { WidgetCardView } from "./widget/WidgetCardView.tsx";

/** Whatever is open over the widgets of a dashboard. */
export const InteractionView = observer(function InteractionView(props: {
  interaction: Interaction;
}) {
  const { dialogCard, filterPanel, headerCard, isHelpOpen, knowledgePanel } = props.interaction;
  const { memberCard, memberSearch, widgetCard } = props.interaction;
  if (filterPanel) return !isHelpOpen && <FilterPanelView filters={filterPanel} />;
  if (knowledgePanel) return !isHelpOpen && <KnowledgePanelView knowledge={knowledgePanel} />;
  if (dialogCard) return <DialogCardView card={dialogCard} />;
  if (headerCard) return <HeaderCardView card={headerCard} />;
  if (memberCard) return <MemberCardView card={memberCard} />;
  if (memberSearch) return <MemberSearchCard search={memberSearch} />;
  return widgetCard && <WidgetCardView card={widgetCard} />;
});
