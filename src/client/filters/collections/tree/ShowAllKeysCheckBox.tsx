import { CheckBox } from "../../../../shared/ui/fields/CheckBox.tsx";
import { PanelListFooter } from "../../../../shared/ui/panel/PanelParts.tsx";
import { useTexts } from "../../../../shared/ui/TextsContext.tsx";

type Props = {
  itemId: string;
  showsAllKeys: boolean;
  setShowsAllKeys: (showsAll: boolean) => Promise<void>;
};

/** With this check box, the tree also shows keys that the dashboard doesn't use. */
export function ShowAllKeysCheckBox({ itemId, showsAllKeys, setShowsAllKeys }: Props) {
  return (
    <PanelListFooter>
      <CheckBox
        data-item-id={itemId}
        checked={showsAllKeys}
        onChange={(isChecked) => void setShowsAllKeys(isChecked)}
      >
        {useTexts().KMAN_SHOW_ALL}
      </CheckBox>
    </PanelListFooter>
  );
}
