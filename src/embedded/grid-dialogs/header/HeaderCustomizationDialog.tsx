import { observer } from "mobx-react-lite";
import { useState } from "react";
import { Checkbox } from "../../controls/choices/Checkbox.tsx";
import { Radio } from "../../controls/choices/Radio.tsx";
import { MultiSelect, Select } from "../../controls/choices/Select.tsx";
import { TextArea } from "../../controls/fields/TextArea.tsx";
import type { HostWindow } from "../../host/hostPage.ts";
import { EditDialog } from "../../window/EditDialog.tsx";
import { DELIMITERS, type HeaderConfiguration } from "./HeaderConfiguration.ts";
import { HeaderCustomization, type HeaderTarget } from "./HeaderCustomization.ts";
import type { NamedKeyDim } from "./keyDims.ts";
import "./header-customization.css";

type Props = HeaderTarget & { hostContainer: HostWindow };

/** Of what the header above the columns of some dates is made. */
export const HeaderCustomizationDialog = observer(function HeaderCustomizationDialog(props: Props) {
  const { hostContainer, ...target } = props;
  const [state] = useState(() => new HeaderCustomization(target));
  return (
    <EditDialog
      exchange={state.exchange}
      className="header-customization-view"
      part="header-customization"
      title="Customize Header"
      onSave={state.save}
      onClose={() => hostContainer.onCalloutCancel()}
    >
      <DatePart state={state} />
      <FilterPart state={state} />
      <div className="header-customization-field-table">
        <label htmlFor="selectDelimiter" className="header-customization-label">
          Delimiter
        </label>
        <Select
          id="selectDelimiter"
          options={DELIMITERS}
          value={DELIMITERS.find(({ value }) => value === state.configuration.delimiter) ?? null}
          onSelectionChange={({ value }) => state.change({ delimiter: value })}
        />
      </div>
      {state.error && (
        <p className="error-message" role="alert">
          {state.error}
        </p>
      )}
    </EditDialog>
  );
});

type PartProps = { state: HeaderCustomization };

const DatePart = observer(function DatePart({ state }: PartProps) {
  const { dateOption, userDefinedDateOptionLabel } = state.configuration;
  const describe = (value: HeaderConfiguration["dateOption"]) => ({
    name: "dateOption",
    value,
    checked: dateOption === value,
    onChange: () => state.change({ dateOption: value }),
  });
  return (
    <fieldset className="header-customization-part">
      <legend className="header-customization-subheader">Date Options</legend>
      <Radio id="dateOptionAuto" label="Auto" {...describe("auto")} />
      <Radio id="dateOptionUserDefined" label="User Defined" {...describe("userDefined")} />
      <TextArea
        name="userDefinedDateLabelTextArea"
        aria-label="User Defined"
        value={userDefinedDateOptionLabel}
        disabled={dateOption !== "userDefined"}
        onChange={(text) => state.change({ userDefinedDateOptionLabel: text })}
      />
    </fieldset>
  );
});

const FilterPart = observer(function FilterPart({ state }: PartProps) {
  const { filterOption, userDefinedFilterOptionLabel, prependKeyDimName } = state.configuration;
  const isAuto = filterOption === "auto";
  const describe = (value: HeaderConfiguration["filterOption"]) => ({
    name: "filterOption",
    value,
    checked: filterOption === value,
    onChange: () => state.change({ filterOption: value }),
  });
  return (
    <fieldset className="header-customization-part">
      <legend className="header-customization-subheader">Filter Options</legend>
      <Radio id="filterOptionNone" label="None" {...describe("none")} />
      <Radio id="filterOptionAuto" label="Auto" {...describe("auto")} />
      <MultiSelect
        id="selectFilters"
        className="embedded-select-multi"
        label="Filter Options"
        options={state.choices.map(toOption)}
        value={state.selected.map(toOption)}
        isDisabled={!isAuto}
        isInvalid={state.error !== ""}
        onSelectionChange={(chosen) => state.select(chosen.map(({ keyDim }) => keyDim))}
      />
      <Radio id="filterOptionUserDefined" label="User Defined" {...describe("userDefined")} />
      <TextArea
        name="userDefinedFilterLabelTextArea"
        aria-label="User Defined"
        value={userDefinedFilterOptionLabel}
        disabled={filterOption !== "userDefined"}
        onChange={(text) => state.change({ userDefinedFilterOptionLabel: text })}
      />
      <Checkbox
        label="Prepend Key/Dim Name"
        checked={prependKeyDimName}
        disabled={!isAuto}
        onChange={() => state.change({ prependKeyDimName: !prependKeyDimName })}
      />
    </fieldset>
  );
});

function toOption(keyDim: NamedKeyDim) {
  return { value: keyDim.name, label: keyDim.name, keyDim };
}
