import { Sharing } from "../dashboard/sharing/Sharing.ts";
import { SharingView } from "../dashboard/sharing/SharingView.tsx";
import { FilterPanel } from "../filters/FilterPanel.ts";
import { FilterPanelView } from "../filters/FilterPanelView.tsx";
import { HeaderCard } from "../interaction/header/HeaderCard.ts";
import { HeaderCardView } from "../interaction/header/HeaderCardView.tsx";
import { type CardViews, cardView } from "../interaction/InteractionView.tsx";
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
import { PlacesInFiltersView } from "../location/filters/PlacesInFiltersView.tsx";
import { DialogCard } from "../widget-dialogs/DialogCard.ts";
import { DialogCardView } from "../widget-dialogs/DialogCardView.tsx";

export const cardViews: CardViews = [
  cardView(DialogCard, (card) => <DialogCardView card={card} />),
  cardView(FilterPanel, (panel) => (
    <FilterPanelView filterPanel={panel}>
      {panel.places && <PlacesInFiltersView chosen={panel.places} />}
    </FilterPanelView>
  )),
  cardView(HeaderCard, (card) => <HeaderCardView card={card} />),
  cardView(KnowledgePanel, (panel) => <KnowledgePanelView knowledgePanel={panel} />),
  cardView(MemberCard, (card) => <MemberCardView card={card} />),
  cardView(MemberSearch, (search) => <MemberSearchCard search={search} />),
  cardView(MapSelectionPrompt, (prompt) => <MapSelectionPromptView prompt={prompt} />),
  cardView(Sharing, (sharing) => <SharingView sharing={sharing} />),
  cardView(WidgetCard, (card) => <WidgetCardView card={card} />),
];
