import { observer } from "mobx-react-lite";
import type { PointerEvent, ReactNode } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import { Icon } from "../../../shared/ui/Icon.tsx";
import { dragWithPointer } from "../../../shared/ui/input/dragWithPointer.ts";
import { useEmbeddedTexts } from "../../text/EmbeddedTextsContext.tsx";
import { CheckMark } from "../choices/Checkbox.tsx";
import { IconButton } from "../IconButton.tsx";
import { DraggedNodes } from "./DraggedNodes.ts";
import type { FolderBrowser } from "./FolderBrowser.ts";
import { type FolderPath, getNodePath, type ItemPath, type TreeNode } from "./tree.ts";

export type MoveNodes = (paths: readonly ItemPath[], destination: FolderPath) => void;

export interface NodeRenderers<Node> {
  readonly renderImage: (node: Node) => ReactNode;
  /** Returns the small text below the name. */
  readonly getDescription?: ((node: Node) => string) | undefined;
  /** Called after a double click on an item, which confirms the selection. */
  readonly onOpen?: (() => void) | undefined;
}

type Props<Node extends TreeNode<Node>> = NodeRenderers<Node> & {
  browser: FolderBrowser<Node>;
  node: Node;
  /** The path of the node, such as "Logos/2020/mark.png". */
  id: string;
  /** Whether Tab leads to this node. Arrow keys lead to all others. */
  isTabStop: boolean;
  onFocus: (id: string) => void;
  hasSettingsButton: boolean;
  /** If this is undefined, the node can't be dragged. */
  onMoveNodes: MoveNodes | undefined;
};

/** A folder, or an item in one. */
export const NodeView = observer(function NodeView<Node extends TreeNode<Node>>(
  props: Props<Node>,
) {
  const {
    id,
    node,
    isTabStop,
    onFocus,
    browser,
    renderImage,
    getDescription,
    onOpen,
    hasSettingsButton,
    onMoveNodes,
  } = props;
  const texts = useEmbeddedTexts();
  const isFolder = node.children !== undefined;
  const isSelected = !isFolder && browser.isSelected(node);
  const kind = CLASS_NAMES[browser.layout][isFolder ? "folder" : "item"];
  // Search results are shown with their path, because they may be in any folder.
  const name = browser.isSearching ? id : node.name;
  const press = (event: PointerEvent<HTMLElement>) => {
    const list = event.currentTarget.parentElement;
    // A finger doesn't drag nodes, because it scrolls the list.
    if (!onMoveNodes || !list || event.button !== 0 || event.pointerType === "touch") return;
    const paths = browser.listDraggedPaths(node);
    const onDrop = (destination: FolderPath) => onMoveNodes(paths, destination);
    dragWithPointer(
      event.nativeEvent,
      event.currentTarget,
      new DraggedNodes({ paths, list, onDrop }),
    );
  };
  return (
    <div
      className={classNames(kind, isSelected && "selected")}
      data-folder={isFolder ? id : undefined}
      onPointerDown={press}
    >
      <button
        type="button"
        className="node-parts node-button"
        title={name}
        tabIndex={isTabStop ? 0 : -1}
        onFocus={() => onFocus(id)}
        aria-pressed={isFolder ? undefined : isSelected}
        aria-description={isFolder ? texts.FOLDER : undefined}
        onClick={() =>
          isFolder ? browser.openFolder(getNodePath(node)) : browser.selectOrDeselect(node)
        }
        onDoubleClick={() => !isFolder && !browser.isMultiSelecting && onOpen?.()}
      >
        {browser.layout === "list" && browser.isMultiSelecting && (
          <span className="list-item-checkbox">
            <CheckMark isChecked={isSelected} />
          </span>
        )}
        <span className="node-picture">
          {isFolder ? (
            <Icon src="foldergrid.svg" className="folder-card-icon" />
          ) : (
            renderImage(node)
          )}
        </span>
        <span className="card-details">
          <span className="card-name">
            <span className="card-path">{name.slice(0, -node.name.length)}</span>
            <span>{node.name}</span>
          </span>
          {!isFolder && getDescription && <span className="card-size">{getDescription(node)}</span>}
        </span>
      </button>
      {hasSettingsButton && (
        <IconButton
          src="dots.svg"
          className={isFolder ? "directory-card-context-btn" : "item-card-context-btn"}
          label={`${texts.IDS_BTN_SHOW_DETAILS_D}: ${name}`}
          onPress={() => browser.showSettings(node)}
        />
      )}
    </div>
  );
});

const CLASS_NAMES = {
  card: { folder: "directory-card", item: "item-card" },
  list: { folder: "directory-list-item", item: "orvane-list-item" },
} as const;
