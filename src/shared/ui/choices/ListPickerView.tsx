import { observer } from "mobx-react-lite";
import { SimpleHeader } from "../headers/SimpleHeader.tsx";
import { PanelContent } from "../panel/PanelParts.tsx";
import { SettingRow } from "../panel/SettingRow.tsx";
import { Choice, Choices } from "./Choices.tsx";
import type { ListPicker } from "./ListPicker.ts";

export const ListPickerField = observer(function ListPickerField(props: { picker: ListPicker }) {
  const { options, label, selection, openList } = props.picker;
  return (
    <SettingRow
      className="list-picker-label"
      label={label}
      value={selection?.text}
      onPress={options.length > 0 ? openList : undefined}
    />
  );
});

export const ListPickerPage = observer(function ListPickerPage(props: { picker: ListPicker }) {
  const { options, label, selection, selectOption, cancelSelection } = props.picker;
  return (
    <>
      <SimpleHeader title={label} onBack={cancelSelection} />
      <PanelContent>
        <Choices label={label}>
          {options.map((option) => (
            <Choice
              key={option.value}
              isSingle
              text={option.text}
              checked={option === selection}
              onChoose={() => selectOption(option)}
            />
          ))}
        </Choices>
      </PanelContent>
    </>
  );
});
