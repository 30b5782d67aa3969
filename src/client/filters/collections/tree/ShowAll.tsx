import { CheckBox } from "../../../../shared/ui/fields/CheckBox.tsx";
import { PanelFoot } from "../../../../shared/ui/panel/PanelParts.tsx";
import { useTexts } from "../../../../shared/ui/TextsContext.tsx";

type Props = {
  itemId: string;
  showsAll: boolean;
  showAll: (showsAll: boolean) => Promise<void>;
};

/** The check box that adds keys to the tree that the dashboard doesn't use. */
export function ShowAll({ itemId, showsAll, showAll }: Props) {
  return (
    <PanelFoot>
      <CheckBox
        data-item-id={itemId}
        checked={showsAll}
        onChange={(isChecked) => void showAll(isChecked)}
      >
        {useTexts().KMAN_SHOW_ALL}
      </CheckBox>
    </PanelFoot>
  );
}
