import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import { Select } from "../controls/choices/Select.tsx";
import { toOptions } from "../controls/choices/toOptions.ts";
import type { HostWindow } from "../host/hostPage.ts";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { EditDialog } from "../window/EditDialog.tsx";
import { Benchmarking } from "./Benchmarking.ts";
import type { BenchmarkedFilter, BenchmarkType, CohortOption } from "./benchmarkingOptions.ts";
import "./benchmarking.css";

type Props = {
  hostContainer: HostWindow;
  /** Saving changes the `benchmarkingOptions` of this object, and then calls `onSave` with it. */
  filter: BenchmarkedFilter;
  onSave: (filter: BenchmarkedFilter) => void;
};

/** Lets the user choose what the members of a filter are compared with, for example with all others. */
export const AdvancedBenchmarkingDialog = observer(function AdvancedBenchmarkingDialog(
  props: Props,
) {
  const { hostContainer, filter, onSave } = props;
  const texts = useEmbeddedTexts();
  const [state] = useState(() => new Benchmarking(filter));
  // The page may pass another object for the same filter. The settings must then be saved in that object.
  useEffect(() => {
    state.filter = filter;
  });
  const types = toOptions<BenchmarkType>(texts, {
    none: "IDS_BTN_FILTER_NONE_N",
    all: "ALL",
    allOthers: "IDS_UD_ALL_OTHERS",
    namedCohort: "NAMED_COHORT",
  });
  const cohortOptions = toOptions<CohortOption>(texts, {
    nonModified: "NON_MODIFIED",
    includeFilteredMembers: "INCLUDE_FILTERED_MEMBERS",
    excludeFilteredMembers: "EXCLUDE_FILTERED_MEMBERS",
  });
  return (
    <EditDialog
      exchange={state.exchange}
      className="advanced-benchmarking-view"
      classPrefix="advanced-benchmarking"
      title={[texts.ADVANCED_SETTINGS, filter.name].filter(Boolean).join(": ")}
      saveClassName="save-btn"
      cancelClassName="cancel-btn"
      canSaveWithoutData
      draft={[state.type, state.group?.value, state.cohortOption]}
      onSave={async () => {
        onSave(state.applyToFilter());
        return true;
      }}
      onClose={() => hostContainer.onCalloutCancel()}
    >
      <label
        className="header-customization-subheader-noborder benchmarking-label"
        htmlFor="selectFilterModifier"
      >
        {texts.ADVANCED_FILTER_MODIFIER}
      </label>
      <Select
        id="selectFilterModifier"
        options={types}
        value={types.find(({ value }) => value === state.type)}
        onSelectionChange={({ value }) => state.selectBenchmarkType(value)}
      />
      <label
        className="header-customization-subheader benchmarking-label has-rule"
        htmlFor="selectCohortGroup"
      >
        {texts.COHORT_SELECTION}
      </label>
      <Select
        id="selectCohortGroup"
        options={state.groups}
        value={state.group}
        isDisabled={!state.isCohortSelectable}
        onSelectionChange={state.selectCohortGroup}
      />
      <label
        className="header-customization-subheader-noborder benchmarking-label"
        htmlFor="selectCohortOption"
      >
        {texts.COHORT_OPTIONS}
      </label>
      <Select
        id="selectCohortOption"
        options={cohortOptions}
        value={cohortOptions.find(({ value }) => value === state.cohortOption)}
        isDisabled={!state.isCohortSelectable}
        onSelectionChange={({ value }) => state.selectCohortOption(value)}
      />
    </EditDialog>
  );
});
