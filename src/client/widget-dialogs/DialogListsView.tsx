import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import { Button } from "../../shared/ui/Button.tsx";
import { Choice, ChoiceFolder, Choices } from "../../shared/ui/choices/Choices.tsx";
import { Segments } from "../../shared/ui/fields/Segments.tsx";
import { SearchHeaderView } from "../../shared/ui/headers/SearchHeaderView.tsx";
import { IconButton } from "../../shared/ui/Icon.tsx";
import { EmptyState } from "../../shared/ui/lists/EmptyState.tsx";
import { PanelContent, PanelTabs } from "../../shared/ui/panel/PanelParts.tsx";
import { useTexts } from "../../shared/ui/TextsContext.tsx";
import type { DialogLists, TreeNode } from "./DialogLists.ts";

type Props<Node extends TreeNode<Node>> = {
  lists: DialogLists<Node>;
  /**
   * What the back icon does when no folder is open. By default, it goes to the previous page of the panel.
   * With null, there is no icon.
   */
  onBack?: (() => void) | null | undefined;
  /** The list of measures or group-bys that the widget already has. */
  children: ReactNode;
};

/** The header, tabs and lists of the dialogs for measures and group-bys. */
export const DialogListsView = observer(function DialogListsView<Node extends TreeNode<Node>>(
  props: Props<Node>,
) {
  const { lists, onBack, children } = props;
  const { nodeKind } = lists;
  const texts = useTexts();
  return (
    <>
      <SearchHeaderView
        header={lists.header}
        onBack={lists.searchResults ? onBack : (lists.backAction ?? onBack)}
      >
        {lists.hasAdvancedModeButton && (
          <IconButton
            data-item-id="advancedControl"
            src="editg.svg"
            label={texts.IDS_MENU_EDIT}
            onPress={lists.openAdvancedMode}
          />
        )}
      </SearchHeaderView>
      {lists.hasTabs && (
        <PanelTabs>
          <Segments
            isFullWidth
            label={lists.title}
            segments={[
              { value: "available", text: texts.AVAILABLE, itemId: `available${nodeKind}Btn` },
              { value: "selected", text: texts.SELECTED, itemId: `selected${nodeKind}Btn` },
            ]}
            value={lists.tab}
            onChange={lists.showTab}
          />
        </PanelTabs>
      )}
      <PanelContent key={`${lists.tab}${lists.openFolders.length}`} isLoading={lists.isLoading}>
        {lists.tab === "available" ? <AvailableNodes lists={lists} /> : children}
      </PanelContent>
    </>
  );
});

const AvailableNodes = observer(function AvailableNodes<Node extends TreeNode<Node>>(props: {
  lists: DialogLists<Node>;
}) {
  const {
    failureMessage,
    header,
    isSearching,
    visibleNodes,
    openFolders,
    isSelected,
    retryLoading,
    openFolderOrToggleNode,
  } = props.lists;
  const texts = useTexts();
  if (failureMessage !== undefined) {
    return (
      <EmptyState icon="info.svg" text={failureMessage || texts.UNEXPECTED_UNKNOWN_ERROR}>
        <Button onPress={() => void retryLoading()}>{texts.IDS_BTN_REFRESH_R}</Button>
      </EmptyState>
    );
  }
  if (!visibleNodes) return null;
  if (visibleNodes.length === 0) {
    const text = isSearching ? texts.MEMBER_SEARCH_NO_RESULTS : texts.NO_DATA_AVAILABLE;
    return <EmptyState icon="searchg.svg" text={text} />;
  }
  return (
    <Choices label={header.title}>
      {visibleNodes.map((node, index) =>
        node.children ? (
          <ChoiceFolder
            // biome-ignore lint/suspicious/noArrayIndexKey: nodes never move, and texts can repeat.
            key={index}
            text={node.text}
            icon={node.icon}
            hasSelection={openFolders.length > 0 && isSelected(node)}
            onOpen={() => openFolderOrToggleNode(node)}
          />
        ) : (
          <Choice
            // biome-ignore lint/suspicious/noArrayIndexKey: nodes never move, and texts can repeat.
            key={index}
            text={node.text}
            {...(node.folderPath && { detail: node.folderPath })}
            checked={isSelected(node)}
            isSingle={node.isSingle === true}
            onChoose={() => openFolderOrToggleNode(node)}
          />
        ),
      )}
    </Choices>
  );
});
