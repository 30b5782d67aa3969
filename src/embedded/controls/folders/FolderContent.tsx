import { observer } from "mobx-react-lite";
import {
  type KeyboardEvent,
  type ReactNode,
  type UIEvent,
  useEffect,
  useRef,
  useState,
} from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import { isFocusLost } from "../../../shared/ui/focus.ts";
import { Icon } from "../../../shared/ui/Icon.tsx";
import { ignoreEarlierTaps } from "../../../shared/ui/input/taps.ts";
import { useEmbeddedTexts } from "../../text/EmbeddedTextsContext.tsx";
import { Breadcrumbs } from "../lists/Breadcrumbs.tsx";
import { MessagePanel } from "../MessagePanel.tsx";
import type { FolderBrowser } from "./FolderBrowser.ts";
import { type MoveNodes, type NodeRenderers, NodeView } from "./NodeView.tsx";
import { getNodePath, isSamePath, type TreeNode } from "./tree.ts";

type Props<Node extends TreeNode<Node>> = NodeRenderers<Node> & {
  browser: FolderBrowser<Node>;
  className: string;
  hasSettingsButton: boolean;
  onMoveNodes: MoveNodes | undefined;
  /** The field for a new folder, which is shown before the existing items. */
  newFolder: ReactNode;
};

/** The number of items that are drawn at first. More are added when the user scrolls near the end. */
const NODES_PER_BATCH = 200;

/** Shows the items of the open folder, and the path that leads back up. */
export const FolderContent = observer(function FolderContent<Node extends TreeNode<Node>>(
  props: Props<Node>,
) {
  const { browser, className, newFolder, ...views } = props;
  const { shownNodes, shownPath, isMultiSelecting, isNamingFolder, layout, scrollTarget } = browser;
  const texts = useEmbeddedTexts();
  const content = useRef<HTMLDivElement>(null);
  const [count, setCount] = useState(NODES_PER_BATCH);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only runs for another folder, which starts at its top.
  useEffect(() => {
    content.current?.scrollTo(0, 0);
    setCount(NODES_PER_BATCH);
    ignoreEarlierTaps();
  }, [shownPath]);
  const drawMore = ({ currentTarget }: UIEvent) => {
    const { scrollHeight, scrollTop, clientHeight } = currentTarget;
    const isNearEnd = scrollHeight - scrollTop < 3 * clientHeight;
    if (isNearEnd && count < shownNodes.length) setCount(count + NODES_PER_BATCH);
  };
  const isFirst = useRef(true);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of these may remove the focused element.
  useEffect(() => {
    if (!isFirst.current && isFocusLost()) content.current?.focus();
    isFirst.current = false;
  }, [shownPath, isMultiSelecting, isNamingFolder]);
  const scrollIndex = scrollTarget
    ? shownNodes.findIndex((node) => isSamePath(getNodePath(node), scrollTarget))
    : -1;
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs once for each item, even if its position changes.
  useEffect(() => {
    const button = content.current?.querySelectorAll(".node-button")[scrollIndex];
    button?.scrollIntoView({ block: "nearest" });
  }, [scrollTarget]);
  // The item that had the focus last. Tab only leads to this one, and arrow keys lead to the others.
  const [lastFocused, setLastFocused] = useState("");
  const shown = shownNodes
    .slice(0, Math.max(count, scrollIndex + 1))
    .map((node) => ({ node, key: getNodePath(node).join("/") }));
  const tabStop = shown.some(({ key }) => key === lastFocused) ? lastFocused : shown[0]?.key;
  return (
    <div className={classNames(className, "nested-list")}>
      <div className="breadcrumbs">
        <Breadcrumbs
          label={texts.FOLDERS}
          path={["", ...browser.breadcrumbs].map((name, depth) => ({
            text: depth === 0 ? browser.rootName : name,
            icon: depth === 0 && <Icon src="orvane-homeb.svg" />,
            onClick: () => browser.openFolder(shownPath.slice(0, depth)),
          }))}
        />
      </div>
      <section
        ref={content}
        className={`${layout}-view`}
        aria-label={browser.breadcrumbs.at(-1) ?? browser.rootName}
        tabIndex={-1}
        onScroll={drawMore}
        onKeyDown={moveFocus}
      >
        {newFolder}
        {shown.map(({ node, key }) => (
          <NodeView
            key={key}
            id={key}
            isTabStop={key === tabStop}
            onFocus={setLastFocused}
            browser={browser}
            node={node}
            {...views}
          />
        ))}
        {browser.isSearching && shownNodes.length === 0 && (
          <MessagePanel text={texts.MEMBER_SEARCH_NO_RESULTS} />
        )}
      </section>
    </div>
  );
});

const STEPS: Readonly<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1 };
const ROWS: Readonly<Record<string, number>> = { ArrowUp: -1, ArrowDown: 1 };

/** Moves the focus with the arrow keys, according to the positions of the items on the screen. */
function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  // In the field for the name of a new folder, the arrow keys move the cursor.
  if (event.target instanceof HTMLInputElement) return;
  const buttons = [...event.currentTarget.querySelectorAll<HTMLElement>(".node-button")];
  // After a folder has been opened, the list itself has the focus. Enter must not confirm the dialog then.
  if (event.key === "Enter" && event.target === event.currentTarget) event.preventDefault();
  const top = buttons[0]?.getBoundingClientRect().top;
  const firstRowLength = buttons.findIndex((button) => button.getBoundingClientRect().top !== top);
  const columns = firstRowLength < 0 ? buttons.length : firstRowLength;
  const step = STEPS[event.key] ?? (ROWS[event.key] ?? 0) * columns;
  if (step === 0) return;
  event.preventDefault();
  const focusedIndex = buttons.findIndex((button) => button.matches(":focus"));
  buttons[focusedIndex < 0 ? 0 : focusedIndex + step]?.focus();
}
