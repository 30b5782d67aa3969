import { observer } from "mobx-react-lite";
import { Button } from "../../../../shared/ui/Button.tsx";
import { SimpleHeader } from "../../../../shared/ui/headers/SimpleHeader.tsx";
import { PanelBar } from "../../../../shared/ui/panel/PanelParts.tsx";
import { usePanelPage } from "../../../../shared/ui/panel/panelPage.ts";
import { useTexts } from "../../../../shared/ui/TextsContext.tsx";
import { ShowAll } from "../tree/ShowAll.tsx";
import { BranchRow, TreeLevels } from "../tree/TreeLevels.tsx";
import type { NewCollection } from "./NewCollection.ts";

export const NewCollectionPage = observer(function NewCollectionPage(props: {
  page: NewCollection;
}) {
  const { canShowAll, openMembers, failure, isLoading, load, showAll, showsAll, navigation } =
    props.page;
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
        failure={failure}
        onRetry={() => void load()}
        isLoading={isLoading}
      >
        {(node) => (
          <BranchRow
            key={node.id}
            node={node}
            isFolder={!node.isLeaf}
            onPress={() => (node.isLeaf ? openMembers(node) : navigation.open(node))}
          />
        )}
      </TreeLevels>
      {canShowAll && navigation.isAtTop && (
        <ShowAll itemId="collectionShowAllCreate" showsAll={showsAll} showAll={showAll} />
      )}
      <PanelBar>
        <Button data-item-id="cancelCollectionBtn" onPress={panel.backToStart}>
          {texts.IDS_BTN_CANCEL_C}
        </Button>
      </PanelBar>
    </>
  );
});
