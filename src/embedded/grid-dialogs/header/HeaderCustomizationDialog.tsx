import { observer } from "mobx-react-lite";
import { type ComponentProps, useRef, useState } from "react";
import { Checkbox } from "../../controls/choices/Checkbox.tsx";
import { Radio } from "../../controls/choices/Radio.tsx";
import { MultiSelect, Select } from "../../controls/choices/Select.tsx";
import { toOptions } from "../../controls/choices/toOptions.ts";
import { TextArea } from "../../controls/fields/TextArea.tsx";
import type { HostWindow } from "../../host/hostPage.ts";
import { useEmbeddedTexts } from "../../text/EmbeddedTextsContext.tsx";
import { EditDialog } from "../../window/EditDialog.tsx";
import { DELIMITERS, type HeaderConfiguration } from "./HeaderConfiguration.ts";
import { HeaderCustomization, type HeaderTarget, type OnSave } from "./HeaderCustomization.ts";
import type { NamedKeyDimension } from "./KeyDimension.ts";
import "./header-customization.css";

type Props = HeaderTarget & { hostContainer: HostWindow; onSave: OnSave };

/** A dialog in which the user defines the header that spans all columns with the same dates. */
export const HeaderCustomizationDialog = observer(function HeaderCustomizationDialog(props: Props) {
  const { hostContainer, onSave, ...target } = props;
  const texts = useEmbeddedTexts();
  const [state] = useState(() => new HeaderCustomization(target));
  const delimiters = toOptions(texts, DELIMITERS);
  return (
    <EditDialog
      exchange={state.exchange}
      className="header-customization-view"
      classPrefix="header-customization"
      title={texts.CUSTOMIZE_HEADER}
      draft={state.configuration}
      onSave={() => state.save(onSave)}
      onClose={() => hostContainer.onCalloutCancel()}
    >
      <DatePart state={state} />
      <FilterPart state={state} />
      <div className="header-customization-field-table">
        <label htmlFor="selectDelimiter" className="header-customization-label">
          {texts.DELIMITER}
        </label>
        <Select
          id="selectDelimiter"
          options={delimiters}
          value={delimiters.find(({ value }) => value === state.configuration.delimiter) ?? null}
          onSelectionChange={({ value }) => state.changeConfiguration({ delimiter: value })}
        />
      </div>
      {state.isFilterMissing && (
        <p className="error-message" role="alert">
          {texts.HEADER_FILTER_REQUIRED}
        </p>
      )}
    </EditDialog>
  );
});

type PartProps = { state: HeaderCustomization };

const DatePart = observer(function DatePart({ state }: PartProps) {
  const texts = useEmbeddedTexts();
  const { dateOption, userDefinedDateOptionLabel } = state.configuration;
  const radioProps = (value: HeaderConfiguration["dateOption"]) => ({
    name: "dateOption",
    value,
    checked: dateOption === value,
    onChange: () => state.changeConfiguration({ dateOption: value }),
  });
  return (
    <fieldset className="header-customization-part">
      <legend className="header-customization-subheader">{texts.DATE_OPTIONS}</legend>
      <Radio id="dateOptionAuto" label={texts.OPTION_AUTO} {...radioProps("auto")} />
      <CustomTextOption
        radio={{ id: "dateOptionUserDefined", ...radioProps("userDefined") }}
        name="userDefinedDateLabelTextArea"
        value={userDefinedDateOptionLabel}
        onChange={(text) => state.changeConfiguration({ userDefinedDateOptionLabel: text })}
      />
    </fieldset>
  );
});

const FilterPart = observer(function FilterPart({ state }: PartProps) {
  const texts = useEmbeddedTexts();
  const { filterOption, userDefinedFilterOptionLabel, prependKeyDimName } = state.configuration;
  const isAuto = filterOption === "auto";
  const radioProps = (value: HeaderConfiguration["filterOption"]) => ({
    name: "filterOption",
    value,
    checked: filterOption === value,
    onChange: () => state.changeConfiguration({ filterOption: value }),
  });
  return (
    <fieldset className="header-customization-part">
      <legend className="header-customization-subheader">{texts.FILTER_OPTIONS}</legend>
      <Radio id="filterOptionNone" label={texts.OPTION_NONE} {...radioProps("none")} />
      <Radio id="filterOptionAuto" label={texts.OPTION_AUTO} {...radioProps("auto")} />
      <MultiSelect
        id="selectFilters"
        className="embedded-select-multi"
        label={texts.FILTER_OPTIONS}
        options={state.availableFilters.map(toOption)}
        value={state.selectedFilters.map(toOption)}
        isDisabled={!isAuto}
        isInvalid={state.isFilterMissing}
        onSelectionChange={(chosen) => state.selectFilters(chosen.map(({ keyDim }) => keyDim))}
      />
      <CustomTextOption
        radio={{ id: "filterOptionUserDefined", ...radioProps("userDefined") }}
        name="userDefinedFilterLabelTextArea"
        value={userDefinedFilterOptionLabel}
        onChange={(text) => state.changeConfiguration({ userDefinedFilterOptionLabel: text })}
      />
      <Checkbox
        box={{ id: "checkboxPrependKeyDim" }}
        label={texts.PREPEND_KEY_DIM_NAME}
        checked={prependKeyDimName}
        disabled={!isAuto}
        onChange={() => state.changeConfiguration({ prependKeyDimName: !prependKeyDimName })}
      />
    </fieldset>
  );
});

type CustomTextOptionProps = {
  radio: Omit<ComponentProps<typeof Radio>, "label">;
  name: string;
  value: string;
  onChange: (text: string) => void;
};

/** A radio button, with a field in which the user types the text for this option. */
function CustomTextOption({ radio, ...field }: CustomTextOptionProps) {
  const { OPTION_USER_DEFINED: label } = useEmbeddedTexts();
  const area = useRef<HTMLTextAreaElement>(null);
  return (
    <>
      <Radio label={label} field={area} {...radio} />
      <TextArea ref={area} aria-label={label} disabled={!radio.checked} {...field} />
    </>
  );
}

function toOption(keyDim: NamedKeyDimension) {
  return { value: keyDim.name, label: keyDim.name, keyDim };
}
