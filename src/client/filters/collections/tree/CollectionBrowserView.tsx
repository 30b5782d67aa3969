import { observer } from "mobx-react-lite";
import { Button } from "../../../../shared/ui/Button.tsx";
import { Choice, Choices } from "../../../../shared/ui/choices/Choices.tsx";
import { classNames } from "../../../../shared/ui/classNames.ts";
import { Menu } from "../../../../shared/ui/floating/Menu.tsx";
import { SearchHeaderView } from "../../../../shared/ui/headers/SearchHeaderView.tsx";
import { useLongPress } from "../../../../shared/ui/input/useLongPress.ts";
import { EmptyState } from "../../../../shared/ui/lists/EmptyState.tsx";
import { ListRow } from "../../../../shared/ui/lists/ListRow.tsx";
import {
  PanelButtons,
  PanelContent,
  PanelListHeader,
} from "../../../../shared/ui/panel/PanelParts.tsx";
import { usePanelPage } from "../../../../shared/ui/panel/panelPage.ts";
import { NamePromptView } from "../../../../shared/ui/prompt/NamePromptView.tsx";
import { useTexts } from "../../../../shared/ui/TextsContext.tsx";
import type { CollectionPages } from "../CollectionPages.ts";
import type { CollectionBrowser } from "./CollectionBrowser.ts";
import type { CollectionNode } from "./CollectionNode.ts";
import { ShowAllKeysCheckBox } from "./ShowAllKeysCheckBox.tsx";
import { BranchRow, TreeLevels } from "./TreeLevels.tsx";

type Props = { collections: CollectionPages };
type BrowserProps = { browser: CollectionBrowser };

export const CollectionHeader = observer(function CollectionHeader({ browser }: BrowserProps) {
  return <SearchHeaderView header={browser.header} onBack={browser.backAction} />;
});

/** The tab in which the user finds, changes and applies saved collections. */
export const CollectionBrowserView = observer(function CollectionBrowserView(props: Props) {
  const { collections } = props;
  const { browser, openNewCollection, tree } = collections;
  const { searchResults, renamePrompt, navigation } = browser;
  const texts = useTexts();
  return (
    <>
      <PanelListHeader>
        <Button kind="text" data-item-id="createCollectionButton" onPress={openNewCollection}>
          {texts.CREATE_NEW_COLLECTION}
        </Button>
      </PanelListHeader>
      {searchResults && tree.isLoaded ? (
        <Hits browser={browser} hits={searchResults} />
      ) : (
        <TreeLevels
          navigation={navigation}
          emptyText={tree.isLoaded ? texts.NO_COLLECTIONS_FOUND : undefined}
          failureMessage={tree.failureMessage}
        >
          {(node) => <Row key={node.id} browser={browser} node={node} />}
        </TreeLevels>
      )}
      <Foot collections={collections} />
      <NodeCommands collections={collections} />
      {renamePrompt && <NamePromptView prompt={renamePrompt} />}
    </>
  );
});

type RowProps = BrowserProps & { node: CollectionNode };

/** A long press or the keyboard's menu key opens the menu of the row. */
const Row = observer(function Row({ browser, node }: RowProps) {
  const { menu, openNode, openMenu, selected, toggleSelected } = browser;
  const holdListeners = useLongPress((row) => openMenu(node, row));
  return (
    <div
      className={classNames("collection-tree-item", menu?.node === node && "collection-tree-open")}
      {...holdListeners}
    >
      {node.isLeaf ? (
        <Choice
          text={node.text}
          checked={selected.includes(node)}
          onChoose={() => toggleSelected(node)}
        />
      ) : (
        <BranchRow node={node} onPress={() => openNode(node)} />
      )}
    </div>
  );
});

type HitsProps = BrowserProps & { hits: readonly CollectionNode[] };

const Hits = observer(function Hits({ browser, hits }: HitsProps) {
  const { header, selected, toggleSelected } = browser;
  const texts = useTexts();
  return (
    <PanelContent>
      {hits.length === 0 && <EmptyState icon="searchg.svg" text={texts.NO_COLLECTIONS_FOUND} />}
      <Choices label={header.title}>
        {hits.map((node) => (
          <Choice
            key={node.id}
            isSingle
            text={node.text}
            detail={node.parentPath}
            checked={selected.includes(node)}
            onChoose={() => toggleSelected(node)}
          />
        ))}
      </Choices>
    </PanelContent>
  );
});

const Foot = observer(function Foot({ collections }: Props) {
  const { browser, canShowAllKeys } = collections;
  const { addSelectedAsFilters, refresh, selected, setShowsAllKeys, showsAllKeys, navigation } =
    browser;
  const { panel } = usePanelPage();
  const texts = useTexts();
  return (
    <>
      {canShowAllKeys && navigation.isAtTop && (
        <ShowAllKeysCheckBox
          itemId="collectionShowAll"
          showsAllKeys={showsAllKeys}
          setShowsAllKeys={setShowsAllKeys}
        />
      )}
      <PanelButtons>
        <Button data-item-id="refreshCollectionsBtn" onPress={() => void refresh()}>
          {texts.IDS_BTN_REFRESH_R}
        </Button>
        <Button data-item-id="cancelCollectionBtn" onPress={panel.cancelPage}>
          {texts.IDS_BTN_CANCEL_C}
        </Button>
        {selected.length > 0 && (
          <Button
            kind="primary"
            data-item-id="applyCollectionBtn"
            onPress={() => void addSelectedAsFilters()}
          >
            {texts.IDS_BTN_APPLY_A}
          </Button>
        )}
      </PanelButtons>
    </>
  );
});

/** The menu of a folder or collection. */
const NodeCommands = observer(function NodeCommands(props: Props) {
  const { browser, tree } = props.collections;
  const { closeMenu, menu, deleteAfterConfirmation, openRenamePrompt } = browser;
  const texts = useTexts();
  if (!menu) return null;
  const { node, target } = menu;
  const { canDelete, canRename } = tree.rightsOf(node);
  return (
    <Menu title={node.text} target={target} onClose={closeMenu}>
      {canRename && (
        <ListRow
          icon="editg.svg"
          text={texts.IDS_BTN_RENAME_R}
          onPress={() => openRenamePrompt(node)}
        />
      )}
      {canDelete && (
        <ListRow
          icon="trashcang.svg"
          text={texts.DELETE}
          onPress={() => void deleteAfterConfirmation(node)}
        />
      )}
    </Menu>
  );
});
