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
  const { canShowAll, choose, failure, isLoading, load, showAll, showsAll, walk } = props.page;
  const { panel } = usePanelPage();
  const texts = useTexts();
  return (
    <>
      <SimpleHeader title={walk.shown.text || texts.IDS_CONTEXT_FILTER} onBack={walk.wayBack} />
      <TreeLevels
        walk={walk}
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
            onPress={() => (node.isLeaf ? choose(node) : walk.open(node))}
          />
        )}
      </TreeLevels>
      {canShowAll && walk.isAtTop && (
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
