import { observer } from "mobx-react-lite";
import { Button } from "../../../shared/ui/Button.tsx";
import { PanelButtons } from "../../../shared/ui/panel/PanelParts.tsx";
import { PanelView } from "../../../shared/ui/panel/PanelView.tsx";
import { usePanelPage } from "../../../shared/ui/panel/panelPage.ts";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { MemberPickerView } from "../../member-picker/MemberPickerView.tsx";
import type { MemberSearch } from "./MemberSearch.ts";

export const MemberSearchPage = observer(function MemberSearchPage(props: {
  search: MemberSearch;
}) {
  const { canApplySelection, isChanged, picker, applyButtonText } = props.search;
  const { panel } = usePanelPage();
  const texts = useTexts();
  return (
    <MemberPickerView picker={picker}>
      <PanelButtons>
        <Button className="cancelBtn" data-item-id="cancelBtn" onPress={panel.cancelPage}>
          {texts.IDS_BTN_CANCEL_C}
        </Button>
        {applyButtonText && (
          <Button
            kind={isChanged ? "primary" : "quiet"}
            className="applyBtn"
            data-item-id="submitSelectionsBtn"
            disabled={!canApplySelection}
            onPress={() => void panel.applyAndClose()}
          >
            {applyButtonText}
          </Button>
        )}
      </PanelButtons>
    </MemberPickerView>
  );
});

/** A search for members in its own card, and not as a page of another card. */
export const MemberSearchCard = observer(function MemberSearchCard(props: {
  search: MemberSearch;
}) {
  const { anchor, panel, picker } = props.search;
  return (
    <PanelView panel={panel} label={picker.title} target={anchor} className="widget-overlay">
      {() => <MemberSearchPage search={props.search} />}
    </PanelView>
  );
});
