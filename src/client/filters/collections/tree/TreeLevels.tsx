import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import { Button } from "../../../../shared/ui/Button.tsx";
import { Choices } from "../../../../shared/ui/choices/Choices.tsx";
import { Icon } from "../../../../shared/ui/Icon.tsx";
import { EmptyState } from "../../../../shared/ui/lists/EmptyState.tsx";
import { PageStack, StackedPage } from "../../../../shared/ui/PageStack.tsx";
import { DisclosureArrow } from "../../../../shared/ui/panel/DisclosureArrow.tsx";
import { PanelContent } from "../../../../shared/ui/panel/PanelParts.tsx";
import { useTexts } from "../../../../shared/ui/TextsContext.tsx";
import type { CollectionNode } from "./CollectionNode.ts";
import type { TreeNavigation } from "./TreeNavigation.ts";
import "./tree-levels.css";

type Props = {
  navigation: TreeNavigation;
  /** Shown if a level is empty. Undefined until the tree has loaded. */
  emptyText: string | undefined;
  /** Shown if the tree could not be loaded. An empty text stands for a general message. */
  failureMessage?: string | undefined;
  /** Adds a button to load the tree again. Not needed if there is already one below the tree. */
  onRetry?: () => void;
  isLoading?: boolean;
  /** Draws the row of a node. Use `BranchRow` for nodes with children. */
  children: (node: CollectionNode) => ReactNode;
};

/** A tree that shows one level at a time. */
export const TreeLevels = observer(function TreeLevels(props: Props) {
  const { navigation, emptyText, failureMessage, onRetry, isLoading = false, children } = props;
  const { previousLevel, levels } = navigation;
  const texts = useTexts();
  const levelName = (depth: number) => `level-${depth}`;
  const emptyMessage =
    failureMessage === undefined ? emptyText : failureMessage || texts.IDS_UNEXPECTED_ERROR;
  const drawnLevels = previousLevel ? [...levels, previousLevel] : levels;
  return (
    <div className="tree-levels">
      <PageStack shownPage={levelName(levels.length - 1)} slide={previousLevel ? "right" : "left"}>
        {drawnLevels.map((node, depth) => (
          <StackedPage key={levelName(depth)} name={levelName(depth)} className="tree-level">
            <PanelContent isLoading={isLoading}>
              {node.children.length > 0 ? (
                <Choices label={node.text || texts.IDS_CONTEXT_FILTER}>
                  {node.children.map((child) => children(child))}
                </Choices>
              ) : (
                emptyMessage && (
                  <EmptyState
                    icon={failureMessage === undefined ? "foldergrid.svg" : "info.svg"}
                    text={emptyMessage}
                  >
                    {failureMessage !== undefined && onRetry && (
                      <Button onPress={onRetry}>{texts.IDS_BTN_REFRESH_R}</Button>
                    )}
                  </EmptyState>
                )
              )}
            </PanelContent>
          </StackedPage>
        ))}
      </PageStack>
    </div>
  );
});

type RowProps = { node: CollectionNode; onPress: () => void; isFolder?: boolean };

/** The row of a node that opens another level, or the list of its members. */
export const BranchRow = observer(function BranchRow({ node, onPress, isFolder = true }: RowProps) {
  return (
    <div className="choice">
      <button type="button" className="choice-target" onClick={onPress}>
        {isFolder && <Icon src="foldergrid.svg" className="folder-icon folder-closed" />}
        <span className="choice-text">
          <span className="collection-title">{node.text}</span>
        </span>
        {isFolder && <DisclosureArrow />}
      </button>
    </div>
  );
});
