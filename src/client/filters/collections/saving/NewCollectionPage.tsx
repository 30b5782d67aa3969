import { observer } from "mobx-react-lite";
import { Button } from "../../../../shared/ui/Button.tsx";
import { SimpleHeader } from "../../../../shared/ui/headers/SimpleHeader.tsx";
import { PanelButtons } from "../../../../shared/ui/panel/PanelParts.tsx";
import { usePanelPage } from "../../../../shared/ui/panel/panelPage.ts";
import { useTexts } from "../../../../shared/ui/TextsContext.tsx";
import { ShowAllKeysCheckBox } from "../tree/ShowAllKeysCheckBox.tsx";
import { BranchRow, TreeLevels } from "../tree/TreeLevels.tsx";
import type { NewCollection } from "./NewCollection.ts";

export const NewCollectionPage = observer(function NewCollectionPage(props: {
  page: NewCollection;
}) {
  const {
    canShowAllKeys,
    openMembersPage,
    failureMessage,
    isLoading,
    loadKeys,
    setShowsAllKeys,
    showsAllKeys,
    navigation,
  } = props.page;
  const { panel } = usePanelPage();
  const texts = useTexts();
  return (
    <>
      <SimpleHeader
        title={navigation.currentNode.text || texts.IDS_CONTEXT_FILTER}
        onBack={navigation.backAction}
      />
      <TreeLevels
        navigation={navigation}
        emptyText={texts.NO_KEYDIM_FOUND}
        failureMessage={failureMessage}
        onRetry={() => void loadKeys()}
        isLoading={isLoading}
      >
        {(node) => (
          <BranchRow
            key={node.id}
            node={node}
            isFolder={!node.isLeaf}
            onPress={() => (node.isLeaf ? openMembersPage(node) : navigation.openNode(node))}
          />
        )}
      </TreeLevels>
      {canShowAllKeys && navigation.isAtTop && (
        <ShowAllKeysCheckBox
          itemId="collectionShowAllCreate"
          showsAllKeys={showsAllKeys}
          setShowsAllKeys={setShowsAllKeys}
        />
      )}
      <PanelButtons>
        <Button data-item-id="cancelCollectionBtn" onPress={panel.showFirstPage}>
          {texts.IDS_BTN_CANCEL_C}
        </Button>
      </PanelButtons>
    </>
  );
});
