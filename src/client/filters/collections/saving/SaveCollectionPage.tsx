import { observer } from "mobx-react-lite";
import { Button } from "../../../../shared/ui/Button.tsx";
import { CheckBox } from "../../../../shared/ui/fields/CheckBox.tsx";
import { TextField } from "../../../../shared/ui/fields/TextField.tsx";
import { SimpleHeader } from "../../../../shared/ui/headers/SimpleHeader.tsx";
import {
  PanelButtons,
  PanelListFooter,
  PanelListHeader,
} from "../../../../shared/ui/panel/PanelParts.tsx";
import { usePanelPage } from "../../../../shared/ui/panel/panelPage.ts";
import { NamePromptView } from "../../../../shared/ui/prompt/NamePromptView.tsx";
import { useTexts } from "../../../../shared/ui/TextsContext.tsx";
import { BranchRow, TreeLevels } from "../tree/TreeLevels.tsx";
import type { SaveCollection } from "./SaveCollection.ts";

export const SaveCollectionPage = observer(function SaveCollectionPage(props: {
  page: SaveCollection;
}) {
  const { page } = props;
  const {
    appliesAfterSaving,
    canAddFolder,
    canSave,
    collectionName,
    folderPrompt,
    title,
    navigation,
  } = page;
  const { panel } = usePanelPage();
  const texts = useTexts();
  return (
    <>
      <SimpleHeader isPath title={title} onBack={navigation.backAction} />
      <PanelListHeader>
        <TextField
          label={texts.COLLECTION_NAME}
          data-item-id="collectionName"
          value={collectionName}
          onChange={page.setCollectionName}
        />
      </PanelListHeader>
      <TreeLevels navigation={navigation} emptyText={texts.NO_COLLECTIONS_FOUND}>
        {(node) => (
          <BranchRow
            key={node.id}
            node={node}
            isFolder={!node.isLeaf}
            onPress={() =>
              node.isLeaf ? page.setCollectionName(node.text) : navigation.openNode(node)
            }
          />
        )}
      </TreeLevels>
      <PanelListFooter>
        <CheckBox
          data-item-id="applyAfterSaveCheckbox"
          checked={appliesAfterSaving}
          onChange={page.setAppliesAfterSaving}
        >
          {texts.APPLY_AFTER_SAVING}
        </CheckBox>
      </PanelListFooter>
      <PanelButtons>
        <Button data-item-id="cancelCollectionBtn" onPress={panel.showPreviousPage}>
          {texts.IDS_BTN_CANCEL_C}
        </Button>
        {canAddFolder && (
          <Button data-item-id="newFolderBtn" onPress={page.openNewFolderPrompt}>
            {texts.IDS_DLG_TTL_NEW_FOLDER}
          </Button>
        )}
        {canSave && (
          <Button
            kind={collectionName === "" ? "quiet" : "primary"}
            data-item-id="saveCollectionBtn"
            onPress={() => void page.save()}
          >
            {texts.IDS_BTN_SAVE_S}
          </Button>
        )}
      </PanelButtons>
      {folderPrompt && <NamePromptView prompt={folderPrompt} />}
    </>
  );
});
