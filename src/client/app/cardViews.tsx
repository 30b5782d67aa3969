import { SaveAs } from "../catalogue/saving/SaveAs.ts";
import { SaveAsView } from "../catalogue/saving/SaveAsView.tsx";
import { WidgetPicker } from "../dashboard/editor/WidgetPicker.ts";
import { WidgetPickerView } from "../dashboard/editor/WidgetPickerView.tsx";
import { Sharing } from "../dashboard/sharing/Sharing.ts";
import { SharingView } from "../dashboard/sharing/SharingView.tsx";
import { FilterPanel } from "../filters/FilterPanel.ts";
import { FilterPanelView } from "../filters/FilterPanelView.tsx";
import { HeaderCard } from "../interaction/header/HeaderCard.ts";
import { HeaderCardView } from "../interaction/header/HeaderCardView.tsx";
import { type CardViews, createCardView } from "../interaction/InteractionView.tsx";
import { MapSelectionPrompt } from "../interaction/map/MapSelectionPrompt.ts";
import { MapSelectionPromptView } from "../interaction/map/MapSelectionPromptView.tsx";
import { MemberCard } from "../interaction/member/MemberCard.ts";
import { MemberCardView } from "../interaction/member/MemberCardView.tsx";
import { MemberSearch } from "../interaction/search/MemberSearch.ts";
import { MemberSearchCard } from "../interaction/search/MemberSearchPage.tsx";
import { WidgetCard } from "../interaction/widget/WidgetCard.ts";
import { WidgetCardView } from "../interaction/widget/WidgetCardView.tsx";
import { KnowledgePanel } from "../knowledge/KnowledgePanel.ts";
import { KnowledgePanelView } from "../knowledge/KnowledgePanelView.tsx";
import { FilterPanelLocationsView } from "../location/filters/FilterPanelLocationsView.tsx";
import { DialogCard } from "../widget-dialogs/DialogCard.ts";
import { DialogCardView } from "../widget-dialogs/DialogCardView.tsx";

export const cardViews: CardViews = [
  createCardView(DialogCard, (card) => <DialogCardView card={card} />),
  createCardView(FilterPanel, (panel) => (
    <FilterPanelView filterPanel={panel}>
      {panel.locations && <FilterPanelLocationsView chosen={panel.locations} />}
    </FilterPanelView>
  )),
  createCardView(HeaderCard, (card) => <HeaderCardView card={card} />),
  createCardView(KnowledgePanel, (panel) => <KnowledgePanelView knowledgePanel={panel} />),
  createCardView(MemberCard, (card) => <MemberCardView card={card} />),
  createCardView(MemberSearch, (search) => <MemberSearchCard search={search} />),
  createCardView(MapSelectionPrompt, (prompt) => <MapSelectionPromptView prompt={prompt} />),
  createCardView(SaveAs, (saveAs) => <SaveAsView saveAs={saveAs} />),
  createCardView(Sharing, (sharing) => <SharingView sharing={sharing} />),
  createCardView(WidgetCard, (card) => <WidgetCardView card={card} />),
  createCardView(WidgetPicker, (picker) => <WidgetPickerView picker={picker} />),
];
