import { observer } from "mobx-react-lite";
import { Choice, Choices } from "../../../shared/ui/choices/Choices.tsx";
import { SimpleHeader } from "../../../shared/ui/headers/SimpleHeader.tsx";
import { PanelContent } from "../../../shared/ui/panel/PanelParts.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { WidgetIcon } from "../../widgets/WidgetIcon.tsx";
import type { WidgetTypePicker } from "./WidgetTypePicker.ts";

type Props = { picker: WidgetTypePicker };

export const WidgetTypePickerView = observer(function WidgetTypePickerView({ picker }: Props) {
  const { selectType, types, widget } = picker;
  const texts = useTexts();
  return (
    <>
      <SimpleHeader title={texts.IDS_MACRO_CHART} />
      <PanelContent>
        <Choices label={texts.IDS_MACRO_CHART} className="widget-type-picker-list">
          {types.map((type) => (
            <Choice
              key={type.kind}
              isSingle
              start={<WidgetIcon widget={type} />}
              text={type.displayName}
              checked={type.kind === widget.kind}
              onChoose={() => void selectType(type)}
            />
          ))}
        </Choices>
      </PanelContent>
    </>
  );
});
