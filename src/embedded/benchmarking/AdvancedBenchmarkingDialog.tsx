import { observer } from "mobx-react-lite";
import { useState } from "react";
import { Select } from "../controls/choices/Select.tsx";
import type { HostWindow } from "../host/hostPage.ts";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { EditDialog } from "../window/EditDialog.tsx";
import {
  type BenchmarkedFilter,
  Benchmarking,
  type BenchmarkType,
  type CohortOption,
} from "./Benchmarking.ts";
import "./benchmarking.css";

type Props = {
  hostContainer: HostWindow;
  /** Gets its `benchmarkingOptions` before `onSave`. */
  filter: BenchmarkedFilter;
  onSave: (filter: BenchmarkedFilter) => void;
};

/** With whom the members of a filter are compared. */
export const AdvancedBenchmarkingDialog = observer(function AdvancedBenchmarkingDialog(
  props: Props,
) {
  const { hostContainer, filter, onSave } = props;
  const texts = useEmbeddedTexts();
  const [state] = useState(() => new Benchmarking(filter));
  const types = toOptions<BenchmarkType>({
    none: texts.IDS_BTN_FILTER_NONE_N,
    all: texts.ALL,
    allOthers: texts.IDS_UD_ALL_OTHERS,
    namedCohort: texts.NAMED_COHORT,
  });
  const cohortOptions = toOptions<CohortOption>({
    nonModified: texts.NON_MODIFIED,
    includeFilteredMembers: texts.INCLUDE_FILTERED_MEMBERS,
    excludeFilteredMembers: texts.EXCLUDE_FILTERED_MEMBERS,
  });
  return (
    <EditDialog
      exchange={state.exchange}
      className="advanced-benchmarking-view"
      part="advanced-benchmarking"
      title="Advanced Settings"
      confirmClass="save-btn"
      cancelClass="cancel-btn"
      canSaveUnread
      onSave={async () => {
        onSave(state.apply());
        return true;
      }}
      onClose={() => hostContainer.onCalloutCancel()}
    >
      <label
        className="header-customization-subheader-noborder benchmarking-label"
        htmlFor="selectFilterModifier"
      >
        Advanced Filter Modifier
      </label>
      <Select
        id="selectFilterModifier"
        options={types}
        value={types.find(({ value }) => value === state.type)}
        onSelectionChange={({ value }) => state.chooseType(value)}
      />
      <label
        className="header-customization-subheader benchmarking-label has-rule"
        htmlFor="selectCohortGroup"
      >
        Cohort Selection
      </label>
      <Select
        id="selectCohortGroup"
        options={state.groups}
        value={state.group}
        isDisabled={!state.hasCohort}
        onSelectionChange={state.chooseGroup}
      />
      <label
        className="header-customization-subheader-noborder benchmarking-label"
        htmlFor="selectCohortOption"
      >
        Cohort Options
      </label>
      <Select
        id="selectCohortOption"
        options={cohortOptions}
        value={cohortOptions.find(({ value }) => value === state.cohortOption)}
        isDisabled={!state.hasCohort}
        onSelectionChange={({ value }) => state.chooseOption(value)}
      />
    </EditDialog>
  );
});

function toOptions<Value extends string>(labels: Readonly<Record<Value, string>>) {
  return (Object.keys(labels) as Value[]).map((value) => ({ value, label: labels[value] }));
}
