import { CheckBox } from "../../../../shared/ui/fields/CheckBox.tsx";
import { PanelFoot } from "../../../../shared/ui/panel/PanelParts.tsx";
import { useTexts } from "../../../../shared/ui/TextsContext.tsx";

type Props = {
  itemId: string;
  showsAll: boolean;
  showAll: (showsAll: boolean) => Promise<void>;
};

/** The check box below a tree that adds all keys to it, not only those that the dashboard uses. */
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
