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
   * What the back icon does. By default, it goes to the previous page of the panel. With null, there is no
   * icon. While a folder is open, the icon always leaves that folder.
   */
  onBack?: (() => void) | null | undefined;
  /** The list of the measures or group-bys that the widget has. */
  children: ReactNode;
};

/** The header, tabs and lists of the dialogs for measures and group-bys. */
export const DialogListsView = observer(function DialogListsView<Node extends TreeNode<Node>>(
  props: Props<Node>,
) {
  const { lists, onBack, children } = props;
  const { content } = lists;
  const texts = useTexts();
  return (
    <>
      <SearchHeaderView
        header={lists.header}
        onBack={lists.searchResults ? onBack : (lists.backAction ?? onBack)}
      >
        {lists.hasModeControl && (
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
            isWide
            label={lists.title}
            segments={[
              { value: "available", text: texts.AVAILABLE, itemId: `available${content}Btn` },
              { value: "selected", text: texts.SELECTED, itemId: `selected${content}Btn` },
            ]}
            value={lists.tab}
            onChange={lists.showTab}
          />
        </PanelTabs>
      )}
      <PanelContent key={`${lists.tab}${lists.path.length}`} isLoading={lists.isLoading}>
        {lists.tab === "available" ? <Available lists={lists} /> : children}
      </PanelContent>
    </>
  );
});

const Available = observer(function Available<Node extends TreeNode<Node>>(props: {
  lists: DialogLists<Node>;
}) {
  const { failure, header, isSearching, nodes, path, isChosen, retry, tap } = props.lists;
  const texts = useTexts();
  if (failure !== undefined) {
    return (
      <EmptyState icon="info.svg" text={failure || texts.UNEXPECTED_UNKNOWN_ERROR}>
        <Button onPress={() => void retry()}>{texts.IDS_BTN_REFRESH_R}</Button>
      </EmptyState>
    );
  }
  if (!nodes) return null;
  if (nodes.length === 0) {
    const text = isSearching ? texts.MEMBER_SEARCH_NO_RESULTS : texts.NO_DATA_AVAILABLE;
    return <EmptyState icon="searchg.svg" text={text} />;
  }
  return (
    <Choices label={header.title}>
      {nodes.map((node, index) =>
        node.children ? (
          <ChoiceFolder
            // biome-ignore lint/suspicious/noArrayIndexKey: nodes never move, and texts can repeat.
            key={index}
            text={node.text}
            icon={node.icon}
            isChosen={path.length > 0 && isChosen(node)}
            onOpen={() => tap(node)}
          />
        ) : (
          <Choice
            // biome-ignore lint/suspicious/noArrayIndexKey: nodes never move, and texts can repeat.
            key={index}
            text={node.text}
            {...(node.place && { detail: node.place })}
            checked={isChosen(node)}
            isSingle={node.isSingle === true}
            onChoose={() => tap(node)}
          />
        ),
      )}
    </Choices>
  );
});
