import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import { Icon } from "../../../shared/ui/Icon.tsx";
import { useEmbeddedTexts } from "../../text/EmbeddedTextsContext.tsx";
import { Button } from "../Button.tsx";
import { SegmentedButton } from "../choices/SegmentedButton.tsx";
import { SearchBox } from "../fields/SearchBox.tsx";
import type { FolderBrowser } from "./FolderBrowser.ts";
import { FolderContent } from "./FolderContent.tsx";
import { NewFolderField } from "./NewFolderField.tsx";
import type { MoveNodes, NodeRenderers } from "./NodeView.tsx";
import { canMove, type FolderPath, type ItemPath, type TreeNode } from "./tree.ts";
import "./folder-browser-view.css";

type Props<Node extends TreeNode<Node>> = NodeRenderers<Node> & {
  browser: FolderBrowser<Node>;
  /** A button that is shown before the other tools. */
  addButton?: ReactNode;
  /** False if some folders have not been loaded, because the search would miss their items. */
  canSearch?: boolean;
  /**
   * Returns whether the folder has been created. If this function or one of the next two is missing, the list
   * has no button for it. The image manager only passes the last one. The page `controls.html` has all.
   */
  onDirectoryCreated?: ((path: FolderPath, name: string) => Promise<boolean>) | undefined;
  onMoveNodes?: MoveNodes | undefined;
  onDeleteNodes?: ((paths: readonly ItemPath[]) => void) | undefined;
  /** Whether the name of a new folder is entered in its own card or row, and not above the list. */
  namesFolderInList?: boolean;
  /** Draws the settings of a node, which are shown below the list. */
  renderSettings?: (node: Node) => ReactNode;
};

/** Shows one folder of a tree at a time, with tools above it. */
export const FolderBrowserView = observer(function FolderBrowserView<Node extends TreeNode<Node>>(
  props: Props<Node>,
) {
  const texts = useEmbeddedTexts();
  const { browser, renderSettings, renderImage, getDescription, onOpen, namesFolderInList } = props;
  const { onDirectoryCreated, onMoveNodes } = props;
  const { destination, selectedPaths, settingsNode } = browser;
  const movablePaths = selectedPaths.filter((path) => destination && canMove(path, destination));
  // A new folder can't be shown among search results.
  const folderFieldPosition = namesFolderInList && !browser.isSearching ? browser.layout : "panel";
  const newFolder = browser.isNamingFolder && onDirectoryCreated && (
    <NewFolderField
      position={folderFieldPosition}
      onSubmit={(name) => onDirectoryCreated(browser.path, name)}
      onClose={() => browser.setNewFolderFieldShown(false)}
    />
  );
  return (
    <div className="mutable-nested-list-container">
      <Tools {...props} />
      {folderFieldPosition === "panel" && newFolder}
      <FolderContent
        browser={browser}
        renderImage={renderImage}
        getDescription={getDescription}
        onOpen={onOpen}
        className={classNames(destination && "move-select", browser.isSearching && "search-tree")}
        newFolder={folderFieldPosition !== "panel" && newFolder}
        onMoveNodes={destination ? undefined : onMoveNodes}
        hasSettingsButton={renderSettings !== undefined && !destination && !browser.isSearching}
      />
      {settingsNode && renderSettings?.(settingsNode)}
      {destination && (
        <div className="move-items-panel">
          <Button
            ui="green"
            className="commit-move-items-btn"
            text={texts.MOVE_HERE}
            disabled={movablePaths.length === 0}
            handler={() => {
              onMoveNodes?.(movablePaths, destination);
              browser.stopSelectingDestination();
            }}
          />
        </div>
      )}
    </div>
  );
});

const Tools = observer(function Tools<Node extends TreeNode<Node>>(props: Props<Node>) {
  const { browser, addButton, canSearch = true } = props;
  const { onDirectoryCreated, onMoveNodes, onDeleteNodes } = props;
  const { isNamingFolder } = browser;
  const texts = useEmbeddedTexts();
  const isMoving = browser.destination !== undefined;
  const hasSelection = browser.selectedPaths.length > 0;
  return (
    <div className="nested-list-tools">
      {addButton}
      {onDirectoryCreated && (
        <Button
          ui="white"
          className={classNames("create-folder-btn", isNamingFolder && "active")}
          text={texts.CREATE_FOLDER}
          isPressed={isNamingFolder}
          disabled={isMoving}
          handler={() => browser.setNewFolderFieldShown(!isNamingFolder)}
        />
      )}
      {onMoveNodes && (
        <Button
          ui="white"
          className={classNames("mv-nodes-btn", isMoving && "active")}
          text={texts.MOVE_ITEMS}
          isPressed={isMoving}
          disabled={!hasSelection}
          handler={isMoving ? browser.stopSelectingDestination : browser.startSelectingDestination}
        />
      )}
      {(onMoveNodes || onDeleteNodes) && (
        <Button
          ui="white"
          className={classNames("multi-select-mode-btn", browser.isMultiSelecting && "active")}
          icon={<Icon src="multiselect.svg" />}
          label={texts.SELECT_SEVERAL}
          isPressed={browser.isMultiSelecting}
          disabled={isMoving}
          handler={browser.toggleMultiSelecting}
        />
      )}
      {browser.isMultiSelecting && onDeleteNodes && (
        <Button
          ui="white"
          className="delete rm-node-btn"
          icon={<Icon src="trashcang.svg" />}
          label={texts.DELETE}
          disabled={!hasSelection || isMoving}
          handler={() => onDeleteNodes(browser.multiSelection)}
        />
      )}
      <span className="spacer" />
      {canSearch && (
        <SearchBox
          placeHolder={texts.IDS_BTN_SEARCH_S}
          value={browser.searchText}
          searchHandler={browser.search}
        />
      )}
      <SegmentedButton
        className="view-selector-btn"
        label={texts.IDS_BTN_VIEW_E}
        segments={[
          { id: "card", icon: <Icon src="gridg.svg" />, label: texts.VIEW_AS_CARDS },
          { id: "list", icon: <Icon src="listg.svg" />, label: texts.VIEW_AS_LIST },
        ]}
        initialId={browser.layout}
        onChange={browser.setLayout}
      />
    </div>
  );
});
