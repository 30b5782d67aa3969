import { CheckBox } from "../../../../shared/ui/fields/CheckBox.tsx";
import { PanelFoot } from "../../../../shared/ui/panel/PanelParts.tsx";
import { useTexts } from "../../../../shared/ui/TextsContext.tsx";

type Props = {
  itemId: string;
  showsAll: boolean;
  showAll: (showsAll: boolean) => Promise<void>;
};

/** Below a tree that holds only what the dashboard is about, unless all is asked for. */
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
