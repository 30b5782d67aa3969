import { observer } from "mobx-react-lite";
import { Button } from "../../../shared/ui/Button.tsx";
import { PanelButtons } from "../../../shared/ui/panel/PanelParts.tsx";
import { usePanelPage } from "../../../shared/ui/panel/panelPage.ts";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { MemberPickerView } from "../../member-picker/MemberPickerView.tsx";
import type { CollectionMembers } from "./CollectionMembers.ts";

export const CollectionMembersPage = observer(function CollectionMembersPage(props: {
  page: CollectionMembers;
}) {
  const { canApply, canSave, clearSelection, applyAsFilter, picker, openSavePage } = props.page;
  const { panel } = usePanelPage();
  const texts = useTexts();
  return (
    <MemberPickerView
      picker={picker}
      foot={
        canSave && (
          <Button kind="text" data-item-id="clearSelectionsBtn" onPress={clearSelection}>
            {texts.CLEAR}
          </Button>
        )
      }
    >
      <PanelButtons>
        <Button data-item-id="cancelCollectionBtn" onPress={panel.showFirstPage}>
          {texts.IDS_BTN_CANCEL_C}
        </Button>
        {canSave && (
          <Button data-item-id="saveCollectionBtn" onPress={() => void openSavePage()}>
            {texts.SAVE_COLLECTION}
          </Button>
        )}
        {canApply && (
          <Button
            kind="primary"
            data-item-id="applyCollectionBtn"
            onPress={() => void applyAsFilter()}
          >
            {texts.IDS_BTN_APPLY_A}
          </Button>
        )}
      </PanelButtons>
    </MemberPickerView>
  );
});
