import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import { Button } from "../../shared/ui/Button.tsx";
import { ChoicesTitle } from "../../shared/ui/choices/Choices.tsx";
import { FilterRow } from "../../shared/ui/choices/FilterRow.tsx";
import { Pills } from "../../shared/ui/choices/Pills.tsx";
import { Segments } from "../../shared/ui/fields/Segments.tsx";
import { keepFocusVisibility } from "../../shared/ui/focus.ts";
import { SimpleHeader } from "../../shared/ui/headers/SimpleHeader.tsx";
import { Icon, IconButton } from "../../shared/ui/Icon.tsx";
import { EmptyState } from "../../shared/ui/lists/EmptyState.tsx";
import type { PanelPage } from "../../shared/ui/panel/Panel.ts";
import {
  ApplyCancelBar,
  PanelBar,
  PanelContent,
  PanelTabs,
  PanelTop,
} from "../../shared/ui/panel/PanelParts.tsx";
import { PanelView } from "../../shared/ui/panel/PanelView.tsx";
import { useTexts } from "../../shared/ui/TextsContext.tsx";
import { MemberPickerView } from "../member-picker/MemberPickerView.tsx";
import { markExcluded } from "../widgets/markExcluded.ts";
import { CollectionMembers } from "./collections/CollectionMembers.ts";
import { CollectionMembersPage } from "./collections/CollectionMembersPage.tsx";
import { NewCollection } from "./collections/saving/NewCollection.ts";
import { NewCollectionPage } from "./collections/saving/NewCollectionPage.tsx";
import { SaveCollection } from "./collections/saving/SaveCollection.ts";
import { SaveCollectionPage } from "./collections/saving/SaveCollectionPage.tsx";
import {
  CollectionBrowserView,
  CollectionHeader,
} from "./collections/tree/CollectionBrowserView.tsx";
import { Emphasised } from "./Emphasised.tsx";
import { FilterChoice } from "./FilterChoice.ts";
import type { FilterPanel, FilterTab } from "./FilterPanel.ts";
import { FilterLock, LockRow } from "./global/FilterLockViews.tsx";
import { NewSetCard } from "./saved/NewSetCard.tsx";
import { SavedSetList } from "./saved/SavedSetList.tsx";
import "./filter-panel.css";

type Props = {
  filterPanel: FilterPanel;
  /** Drawn above the list of filters. */
  children?: ReactNode;
};

export const FilterPanelView = observer(function FilterPanelView({ filterPanel, children }: Props) {
  const texts = useTexts();
  return (
    <PanelView
      panel={filterPanel.panel}
      label={texts.IDS_CONTEXT_FILTER}
      edge="right"
      itemId="filtersbar"
      className="filter-panel"
    >
      {(page) => (
        <Page filterPanel={filterPanel} page={page}>
          {children}
        </Page>
      )}
    </PanelView>
  );
});

function Page({ filterPanel, page, children }: Props & { page: PanelPage }) {
  if (page instanceof FilterChoice) return <Members filterPanel={filterPanel} choice={page} />;
  if (page instanceof NewCollection) return <NewCollectionPage page={page} />;
  if (page instanceof CollectionMembers) return <CollectionMembersPage page={page} />;
  if (page instanceof SaveCollection) return <SaveCollectionPage page={page} />;
  return <Start filterPanel={filterPanel}>{children}</Start>;
}

const Start = observer(function Start({ filterPanel, children }: Props) {
  const { collections, tab, tabs } = filterPanel;
  const texts = useTexts();
  const isOfCollections = tab === "collections";
  // `Tabs` always has the same position here, so React keeps its element, and the focus stays in it.
  return (
    <>
      {isOfCollections ? (
        <CollectionHeader browser={collections.browser} />
      ) : (
        <SimpleHeader title={texts.IDS_CONTEXT_FILTER} />
      )}
      {tabs.length > 1 && <Tabs filterPanel={filterPanel} />}
      {isOfCollections ? (
        <CollectionBrowserView collections={collections} />
      ) : (
        <StartTab filterPanel={filterPanel}>{children}</StartTab>
      )}
    </>
  );
});

const StartTab = observer(function StartTab({ filterPanel, children }: Props) {
  const { canSave, context, isReadOnly, saved, tab } = filterPanel;
  const texts = useTexts();
  return (
    <>
      {context.title && (
        <PanelTop className="filter-context-title">
          <p data-item-id="filterContextTitle">{context.title}</p>
        </PanelTop>
      )}
      <PanelContent key={tab}>
        {tab === "saved" && <SavedSetList tab={saved} />}
        {tab === "available" && children}
        {tab === "available" && <FilterList filterPanel={filterPanel} />}
      </PanelContent>
      {!isReadOnly && (
        <ApplyCancelBar applyId="applySelectionsBtn">
          {canSave && (
            <Button
              data-item-id="saveFilterSetBtn"
              onPress={({ currentTarget }) => saved.openNewSet(currentTarget)}
            >
              {texts.SAVE_FILTERS}
            </Button>
          )}
        </ApplyCancelBar>
      )}
      {saved.newSet && <NewSetCard newSet={saved.newSet} />}
    </>
  );
});

const Tabs = observer(function Tabs({ filterPanel }: { filterPanel: FilterPanel }) {
  const { showTab, tab, tabs } = filterPanel;
  const texts = useTexts();
  const segments: Readonly<Record<FilterTab, { text: string; itemId: string }>> = {
    collections: { text: texts.COLLECTIONS, itemId: "viewCollectionsBtn" },
    saved: { text: texts.SAVED, itemId: "viewSavedBtn" },
    available: { text: texts.AVAILABLE, itemId: "viewAvailableBtn" },
  };
  return (
    <PanelTabs>
      <Segments
        isWide
        label={texts.IDS_CONTEXT_FILTER}
        segments={tabs.map((value) => ({ value, ...segments[value] }))}
        value={tab}
        onChange={showTab}
      />
    </PanelTabs>
  );
});

const FilterList = observer(function FilterList({ filterPanel }: { filterPanel: FilterPanel }) {
  const texts = useTexts();
  if (filterPanel.groups.length === 0) {
    return <EmptyState icon="filterg.svg" text={texts.NO_FILTERS_APPLIED} />;
  }
  return (
    <>
      {filterPanel.locks && <LockRow locks={filterPanel.locks} />}
      {filterPanel.groups.map(({ name, label, choices }) => (
        <section key={name}>
          {label && <ChoicesTitle>{label}</ChoicesTitle>}
          {choices.map((choice) => (
            <Row key={choice.filter.recordId} filterPanel={filterPanel} choice={choice} />
          ))}
        </section>
      ))}
    </>
  );
});

/**
 * Moves the focus from a button that is about to disappear to its row, or to the next row if its own
 * disappears, too.
 */
function moveFocusToRow(which: "own" | "next", button: Element): void {
  const rows = [...(button.closest(".panel-content")?.querySelectorAll(".filter-row") ?? [])];
  const own = rows.findIndex((row) => row.contains(button));
  const row = which === "own" ? rows[own] : (rows[own + 1] ?? rows[own - 1]);
  keepFocusVisibility(() => row?.querySelector<HTMLElement>("button.filter-row-target")?.focus());
}

type ChoiceProps = { filterPanel: FilterPanel; choice: FilterChoice };

const Row = observer(function Row({ filterPanel, choice }: ChoiceProps) {
  const { canClear, canOpen, canRemove, clear, isExcluded, picker, pills, remove, title } = choice;
  const { filterType } = choice.filter;
  const texts = useTexts();
  const count = picker.selection.members.length;
  const isHeading = choice.filter.type === "customGroup";
  if (isHeading && !canRemove) return <ChoicesTitle>{picker.title}</ChoicesTitle>;
  const hasCount = choice.filter.hasOldFormat && filterType === "selectMany" && count > 0;
  return (
    <FilterRow
      start={
        filterPanel.locks && (
          <FilterLock locks={filterPanel.locks} filter={choice.filter} name={picker.title} />
        )
      }
      name={
        <>
          <Emphasised text={title} />
          {hasCount && ` (${count})`}
          {choice.filter.isDynamic && <Icon src="refresh.svg" className="filter-panel-dynamic" />}
        </>
      }
      onPress={canOpen ? () => filterPanel.open(choice) : undefined}
      end={
        canClear ? (
          <IconButton
            src="x.svg"
            label={`${texts.CLEAR}: ${picker.title}`}
            onPress={({ currentTarget }) => {
              moveFocusToRow("own", currentTarget);
              clear();
            }}
          />
        ) : (
          canRemove && (
            <IconButton
              src="trashcang.svg"
              label={`${texts.REMOVE_FROM_DASHBOARD}: ${picker.title}`}
              onPress={({ currentTarget }) => {
                moveFocusToRow("next", currentTarget);
                remove();
              }}
            />
          )
        )
      }
    >
      {pills && (
        <Pills
          names={pills}
          count={choice.isPartial ? choice.filter.memberCount : undefined}
          isExcluded={isExcluded && pills.length > 0}
        />
      )}
    </FilterRow>
  );
});

/**
 * The page with the members of one filter. "Done" only goes back. The changes are applied later, together
 * with those in other filters.
 */
const Members = observer(function Members({ filterPanel, choice }: ChoiceProps) {
  const { canClear, clear, filter, isExcluded, isRemovable, picker, plainTitle } = choice;
  const texts = useTexts();
  return (
    <MemberPickerView
      picker={picker}
      subTitle={filter.collection && (isExcluded ? markExcluded(plainTitle, texts) : plainTitle)}
      foot={
        (canClear || isRemovable) && (
          <Button
            kind="text"
            data-item-id="clearOrRemoveBtn"
            onPress={canClear ? clear : () => filterPanel.removeOpenFilter(choice)}
          >
            {canClear ? texts.CLEAR : texts.REMOVE_FROM_DASHBOARD}
          </Button>
        )
      }
    >
      <PanelBar>
        {filterPanel.collections.canSave(choice) && (
          <Button
            data-item-id="saveCollectionBtn"
            disabled={picker.selection.members.length === 0}
            onPress={() => void filterPanel.collections.saveAsCollection(choice)}
          >
            {texts.SAVE_COLLECTION}
          </Button>
        )}
        <Button
          kind="primary"
          data-item-id="confirmSelectionsBtn"
          onPress={filterPanel.panel.showPreviousPage}
        >
          {texts.DONE}
        </Button>
      </PanelBar>
    </MemberPickerView>
  );
});
