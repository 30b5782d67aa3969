import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import { Button } from "../../shared/ui/Button.tsx";
import { ChoicesTitle } from "../../shared/ui/choices/Choices.tsx";
import { FilterRow } from "../../shared/ui/choices/FilterRow.tsx";
import { Pills } from "../../shared/ui/choices/Pills.tsx";
import { Segments } from "../../shared/ui/fields/Segments.tsx";
import { preserveFocusVisibility } from "../../shared/ui/focus.ts";
import { SimpleHeader } from "../../shared/ui/headers/SimpleHeader.tsx";
import { Icon, IconButton } from "../../shared/ui/Icon.tsx";
import { EmptyState } from "../../shared/ui/lists/EmptyState.tsx";
import type { PanelPage } from "../../shared/ui/panel/Panel.ts";
import {
  ApplyCancelBar,
  PanelButtons,
  PanelContent,
  PanelListHeader,
  PanelTabs,
} from "../../shared/ui/panel/PanelParts.tsx";
import { PanelView } from "../../shared/ui/panel/PanelView.tsx";
import { useTexts } from "../../shared/ui/TextsContext.tsx";
import { MemberPickerView } from "../member-picker/MemberPickerView.tsx";
import { addExcludedLabel } from "../widgets/addExcludedLabel.ts";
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
import { FilterEditor } from "./FilterEditor.ts";
import type { FilterPanel, FilterTab } from "./FilterPanel.ts";
import { FilterLock, LockAllRow } from "./global/FilterLockViews.tsx";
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
  if (page instanceof FilterEditor)
    return <FilterMembersPage filterPanel={filterPanel} editor={page} />;
  if (page instanceof NewCollection) return <NewCollectionPage page={page} />;
  if (page instanceof CollectionMembers) return <CollectionMembersPage page={page} />;
  if (page instanceof SaveCollection) return <SaveCollectionPage page={page} />;
  return <StartPage filterPanel={filterPanel}>{children}</StartPage>;
}

const StartPage = observer(function StartPage({ filterPanel, children }: Props) {
  const { collections, tab, tabs } = filterPanel;
  const texts = useTexts();
  const isCollectionsTab = tab === "collections";
  // `Tabs` always has the same position here, so React keeps its element, and the focus stays in it.
  return (
    <>
      {isCollectionsTab ? (
        <CollectionHeader browser={collections.browser} />
      ) : (
        <SimpleHeader title={texts.IDS_CONTEXT_FILTER} />
      )}
      {tabs.length > 1 && <Tabs filterPanel={filterPanel} />}
      {isCollectionsTab ? (
        <CollectionBrowserView collections={collections} />
      ) : (
        <StartTab filterPanel={filterPanel}>{children}</StartTab>
      )}
    </>
  );
});

const StartTab = observer(function StartTab({ filterPanel, children }: Props) {
  const { canSaveFilterSet, context, isReadOnly, savedSetsTab, tab } = filterPanel;
  const texts = useTexts();
  return (
    <>
      {context.title && (
        <PanelListHeader className="filter-context-title">
          <p data-item-id="filterContextTitle">{context.title}</p>
        </PanelListHeader>
      )}
      <PanelContent key={tab}>
        {tab === "saved" && <SavedSetList tab={savedSetsTab} />}
        {tab === "available" && children}
        {tab === "available" && <FilterList filterPanel={filterPanel} />}
      </PanelContent>
      {!isReadOnly && (
        <ApplyCancelBar applyId="applySelectionsBtn">
          {canSaveFilterSet && (
            <Button
              data-item-id="saveFilterSetBtn"
              onPress={({ currentTarget }) => savedSetsTab.openNewSetCard(currentTarget)}
            >
              {texts.SAVE_FILTERS}
            </Button>
          )}
        </ApplyCancelBar>
      )}
      {savedSetsTab.newSetCard && <NewSetCard newSet={savedSetsTab.newSetCard} />}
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
        isFullWidth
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
  if (filterPanel.filterGroups.length === 0) {
    return <EmptyState icon="filterg.svg" text={texts.NO_FILTERS_APPLIED} />;
  }
  return (
    <>
      {filterPanel.locks && <LockAllRow locks={filterPanel.locks} />}
      {filterPanel.filterGroups.map(({ name, label, editors }) => (
        <section key={name}>
          {label && <ChoicesTitle>{label}</ChoicesTitle>}
          {editors.map((choice) => (
            <Row key={choice.filter.recordId} filterPanel={filterPanel} editor={choice} />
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
  preserveFocusVisibility(() =>
    row?.querySelector<HTMLElement>("button.filter-row-target")?.focus(),
  );
}

type EditorProps = { filterPanel: FilterPanel; editor: FilterEditor };

const Row = observer(function Row({ filterPanel, editor }: EditorProps) {
  const {
    canClearSelection,
    canOpenMembersPage,
    hasRemoveButton,
    clearSelection,
    isExcluded,
    picker,
    pillTexts,
    removeFromDashboard,
    title,
  } = editor;
  const { filterType } = editor.filter;
  const texts = useTexts();
  const count = picker.selection.members.length;
  const isGroupTitle = editor.filter.type === "customGroup";
  if (isGroupTitle && !hasRemoveButton) return <ChoicesTitle>{picker.title}</ChoicesTitle>;
  const hasCount = editor.filter.hasOldFormat && filterType === "selectMany" && count > 0;
  return (
    <FilterRow
      start={
        filterPanel.locks && (
          <FilterLock locks={filterPanel.locks} filter={editor.filter} name={picker.title} />
        )
      }
      name={
        <>
          <Emphasised text={title} />
          {hasCount && ` (${count})`}
          {editor.filter.isDynamic && <Icon src="refresh.svg" className="filter-panel-dynamic" />}
        </>
      }
      onPress={canOpenMembersPage ? () => filterPanel.openFilter(editor) : undefined}
      end={
        canClearSelection ? (
          <IconButton
            src="x.svg"
            label={`${texts.CLEAR}: ${picker.title}`}
            onPress={({ currentTarget }) => {
              moveFocusToRow("own", currentTarget);
              clearSelection();
            }}
          />
        ) : (
          hasRemoveButton && (
            <IconButton
              src="trashcang.svg"
              label={`${texts.REMOVE_FROM_DASHBOARD}: ${picker.title}`}
              onPress={({ currentTarget }) => {
                moveFocusToRow("next", currentTarget);
                removeFromDashboard();
              }}
            />
          )
        )
      }
    >
      {pillTexts && (
        <Pills
          names={pillTexts}
          count={editor.isSelectionPartial ? editor.filter.memberCount : undefined}
          isExcluded={isExcluded && pillTexts.length > 0}
        />
      )}
    </FilterRow>
  );
});

/**
 * The page with the members of one filter. "Done" only goes back. The changes are applied later, together
 * with those in other filters.
 */
const FilterMembersPage = observer(function FilterMembersPage({
  filterPanel,
  editor,
}: EditorProps) {
  const {
    canClearSelection,
    clearSelection,
    filter,
    isExcluded,
    isRemovable,
    picker,
    titleWithoutMarkup,
  } = editor;
  const texts = useTexts();
  return (
    <MemberPickerView
      picker={picker}
      subTitle={
        filter.collection &&
        (isExcluded ? addExcludedLabel(titleWithoutMarkup, texts) : titleWithoutMarkup)
      }
      foot={
        (canClearSelection || isRemovable) && (
          <Button
            kind="text"
            data-item-id="clearOrRemoveBtn"
            onPress={
              canClearSelection ? clearSelection : () => filterPanel.removeOpenFilter(editor)
            }
          >
            {canClearSelection ? texts.CLEAR : texts.REMOVE_FROM_DASHBOARD}
          </Button>
        )
      }
    >
      <PanelButtons>
        {filterPanel.collections.canSaveAsCollection(editor) && (
          <Button
            data-item-id="saveCollectionBtn"
            disabled={picker.selection.members.length === 0}
            onPress={() => void filterPanel.collections.openSavePageForFilter(editor)}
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
      </PanelButtons>
    </MemberPickerView>
  );
});
