import { observer } from "mobx-react-lite";
import { FilterPanelView } from "../filters/FilterPanelView.tsx";
import { KnowledgePanelView } from "../knowledge/KnowledgePanelView.tsx";
import { PlacesInFiltersView } from "../location/filters/PlacesInFiltersView.tsx";
import { DialogCardView } from "../widget-dialogs/DialogCardView.tsx";
import { HeaderCardView } from "./header/HeaderCardView.tsx";
import type { Interaction } from "./Interaction.ts";
import { SelectionPromptView } from "./map/SelectionPromptView.tsx";
import { MemberCardView } from "./member/MemberCardView.tsx";
import { MemberSearchCard } from "./search/MemberSearchPage.tsx";
import { WidgetCardView } from "./widget/WidgetCardView.tsx";

/** Whatever is open over the widgets of a dashboard. */
export const InteractionView = observer(function InteractionView(props: {
  interaction: Interaction;
}) {
  const { dialogCard, filterPanel, headerCard, isHelpOpen, knowledgePanel } = props.interaction;
  const { memberCard, memberSearch, selectionPrompt, widgetCard } = props.interaction;
  if (filterPanel) {
    if (isHelpOpen) return null;
    const { places } = filterPanel;
    return (
      <FilterPanelView filters={filterPanel}>
        {places && <PlacesInFiltersView chosen={places} />}
      </FilterPanelView>
    );
  }
  if (knowledgePanel) return !isHelpOpen && <KnowledgePanelView knowledge={knowledgePanel} />;
  if (dialogCard) return <DialogCardView card={dialogCard} />;
  if (headerCard) return <HeaderCardView card={headerCard} />;
  if (memberCard) return <MemberCardView card={memberCard} />;
  if (memberSearch) return <MemberSearchCard search={memberSearch} />;
  if (selectionPrompt) return <SelectionPromptView prompt={selectionPrompt} />;
  return widgetCard && <WidgetCardView card={widgetCard} />;
});
