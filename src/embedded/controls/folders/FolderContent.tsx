import { observer } from "mobx-react-lite";
import {
  type KeyboardEvent,
  type PointerEvent,
  type ReactNode,
  type UIEvent,
  useEffect,
  useRef,
  useState,
} from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import { isFocusLost } from "../../../shared/ui/focus.ts";
import { Icon } from "../../../shared/ui/Icon.tsx";
import { trackPointer } from "../../../shared/ui/trackPointer.ts";
import { useEmbeddedTexts } from "../../text/EmbeddedTextsContext.tsx";
import { Breadcrumbs } from "../Breadcrumbs.tsx";
import { IconButton } from "../IconButton.tsx";
import type { FolderBrowser } from "./FolderBrowser.ts";
import { HeldNodes } from "./HeldNodes.ts";
import { type FolderPath, type ItemPath, pathTo, type TreeNode } from "./tree.ts";

/** Puts them into another folder. */
export type MoveNodes = (paths: readonly ItemPath[], destination: FolderPath) => void;

/** How the items of a tree are drawn. */
export interface NodeViews<Node> {
  readonly picture: (node: Node) => ReactNode;
  /** Stands in small letters below its name. */
  readonly describe?: ((node: Node) => string) | undefined;
  /** A double click, which chooses an item for good. */
  readonly onOpen?: (() => void) | undefined;
}

type Props<Node extends TreeNode<Node>> = NodeViews<Node> & {
  browser: FolderBrowser<Node>;
  className: string;
  hasContext: boolean;
  /** Where this is given, they can be dragged onto folders. */
  onMoveNodes: MoveNodes | undefined;
  /** Stands before all that lies there already. */
  newFolder: ReactNode;
};

/** So many are drawn at once. More follow when the end of the list comes near. */
const PORTION = 200;

/** The folder on show: the way back up, and what lies in it. */
export const FolderContent = observer(function FolderContent<Node extends TreeNode<Node>>(
  props: Props<Node>,
) {
  const { browser, className, newFolder, ...views } = props;
  const { nodes, shownPath, isMultiSelecting, isNamingFolder, view } = browser;
  const content = useRef<HTMLDivElement>(null);
  const [count, setCount] = useState(PORTION);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another folder begins at its top.
  useEffect(() => {
    content.current?.scrollTo(0, 0);
    setCount(PORTION);
  }, [shownPath]);
  const drawMore = ({ currentTarget }: UIEvent) => {
    const { scrollHeight, scrollTop, clientHeight } = currentTarget;
    const isNearEnd = scrollHeight - scrollTop < 3 * clientHeight;
    if (isNearEnd && count < nodes.length) setCount(count + PORTION);
  };
  const isFirst = useRef(true);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what had the focus goes with these.
  useEffect(() => {
    if (!isFirst.current && isFocusLost()) content.current?.focus();
    isFirst.current = false;
  }, [shownPath, isMultiSelecting, isNamingFolder]);
  return (
    <div className={classNames(className, "nested-list")}>
      <div className="breadcrumbs">
        <Breadcrumbs
          label="Folder"
          path={["", ...browser.breadcrumbs].map((name, depth) => ({
            text: depth === 0 ? browser.rootName : name,
            icon: depth === 0 && <Icon src="orvane-homeb.svg" />,
            onClick: () => browser.openFolder(shownPath.slice(0, depth)),
          }))}
        />
      </div>
      <section
        ref={content}
        className={`${view}-view`}
        aria-label={browser.breadcrumbs.at(-1) ?? browser.rootName}
        tabIndex={-1}
        onScroll={drawMore}
        onKeyDown={moveFocus}
      >
        {newFolder}
        {nodes.slice(0, count).map((node) => (
          <NodeView key={pathTo(node).join("/")} node={node} browser={browser} {...views} />
        ))}
      </section>
    </div>
  );
});

type NodeProps<Node extends TreeNode<Node>> = Omit<Props<Node>, "className" | "newFolder"> & {
  node: Node;
};

const NodeView = observer(function NodeView<Node extends TreeNode<Node>>(props: NodeProps<Node>) {
  const { node, browser, picture, describe, onOpen, hasContext, onMoveNodes } = props;
  const texts = useEmbeddedTexts();
  const isFolder = node.children !== undefined;
  const isSelected = !isFolder && browser.isSelected(node);
  const kind = KINDS[browser.view][isFolder ? "folder" : "item"];
  // What was found may lie anywhere.
  const name = browser.isSearching ? pathTo(node).join("/") : node.name;
  const press = (event: PointerEvent<HTMLElement>) => {
    const list = event.currentTarget.parentElement;
    // A finger scrolls the list.
    if (!onMoveNodes || !list || event.button !== 0 || event.pointerType === "touch") return;
    const paths = browser.takeAlong(node);
    const onDrop = (destination: FolderPath) => onMoveNodes(paths, destination);
    trackPointer(event.nativeEvent, event.currentTarget, new HeldNodes({ paths, list, onDrop }));
  };
  return (
    <div
      className={classNames(kind, isSelected && "selected")}
      data-folder={isFolder ? pathTo(node).join("/") : undefined}
      onPointerDown={press}
    >
      <button
        type="button"
        className="node-parts node-button"
        title={name}
        aria-pressed={isFolder ? undefined : isSelected}
        onClick={() => (isFolder ? browser.openFolder(pathTo(node)) : browser.select(node))}
        onDoubleClick={() => !isFolder && !browser.isMultiSelecting && onOpen?.()}
      >
        {browser.view === "list" && browser.isMultiSelecting && (
          <span className="list-item-checkbox">{isSelected && <Icon src="check.svg" />}</span>
        )}
        <span className="node-picture">
          {isFolder ? <Icon src="foldergrid.svg" className="folder-card-icon" /> : picture(node)}
        </span>
        <span className="card-details">
          <span className="card-name">{name}</span>
          {!isFolder && describe && <span className="card-size">{describe(node)}</span>}
        </span>
      </button>
      {hasContext && (
        <IconButton
          src="dots.svg"
          className={isFolder ? "directory-card-context-btn" : "item-card-context-btn"}
          label={`${texts.IDS_BTN_SHOW_DETAILS_D}: ${name}`}
          onPress={() => browser.showContext(node)}
        />
      )}
    </div>
  );
});

const KINDS = {
  card: { folder: "directory-card", item: "item-card" },
  list: { folder: "directory-list-item", item: "orvane-list-item" },
} as const;

const STEPS: Readonly<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1 };
const ROWS: Readonly<Record<string, number>> = { ArrowUp: -1, ArrowDown: 1 };

/** Arrow keys go from one to the next, as they stand on the screen. */
function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  // In the name of a new folder, they move the cursor.
  if (event.target instanceof HTMLInputElement) return;
  const buttons = [...event.currentTarget.querySelectorAll<HTMLElement>(".node-button")];
  // The list itself has the focus after another folder was opened, and there is nothing to confirm.
  if (event.key === "Enter" && event.target === event.currentTarget) event.preventDefault();
  const top = buttons[0]?.getBoundingClientRect().top;
  const inRow = buttons.findIndex((button) => button.getBoundingClientRect().top !== top);
  const columns = inRow < 0 ? buttons.length : inRow;
  const step = STEPS[event.key] ?? (ROWS[event.key] ?? 0) * columns;
  if (step === 0) return;
  event.preventDefault();
  const place = buttons.findIndex((button) => button.matches(":focus"));
  buttons[place < 0 ? 0 : place + step]?.focus();
}
