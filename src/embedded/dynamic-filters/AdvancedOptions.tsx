import { observer } from "mobx-react-lite";
import { useEffect, useRef } from "react";
import { Icon } from "../../shared/ui/Icon.tsx";
import { MultiSelect, Select } from "../controls/choices/Select.tsx";
import { toOptions } from "../controls/choices/toOptions.ts";
import { PillBox } from "../controls/lists/PillBox.tsx";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { summarizeAppliedFilters } from "./appliedFilters.ts";
import type { DynamicFilter } from "./DynamicFilter.ts";
import { Field } from "./Field.tsx";
import { filterLabelOf } from "./filterItems.ts";
import { APPLIED_FILTERS, DATE_RANGES, findOptionOrFirst, PERIODS } from "./selectOptions.ts";

type Props = { filter: DynamicFilter };

export const AdvancedOptions = observer(function AdvancedOptions({ filter }: Props) {
  const texts = useEmbeddedTexts();
  const { host, cube, priceBasis = null, storedKey } = filter;
  const { availableCubeOptions: cubes = [], equivs = [] } = host;
  const periods = toOptions(texts, PERIODS);
  const filterKinds = toOptions(texts, APPLIED_FILTERS);
  // A stored filter may contain kinds that this dialog doesn't know. Keep them.
  const applied = filter.appliedFilterKinds.map(
    (value) => filterKinds.find((kind) => kind.value === value) ?? { value, label: value },
  );
  const summary = summarizeAppliedFilters(host, applied);
  const pills = filter.includedFilters.items.map((item) => ({
    item,
    text: filterLabelOf(item),
    icon: item.isDynamic ? <Icon src="filterg.svg" /> : undefined,
  }));
  const container = useRef<HTMLDivElement>(null);
  // Scroll to the options, because they may open below the visible part of the window.
  useEffect(() => void container.current?.scrollIntoView({ block: "nearest" }), []);
  return (
    <div ref={container} className="advanced-options">
      <Field label={texts.IDS_ST_CUBES}>
        <Select
          label={texts.IDS_ST_CUBES}
          options={cubes}
          value={cube}
          isInvalid={filter.isCubeInvalid}
          className={filter.isCubeInvalid ? "dynamic-filter-select-invalid" : undefined}
          onSelectionChange={filter.setCube}
        />
        {filter.isCubeInvalid && (
          <p className="dynamic-filter-error-message">
            {texts.CUBE_NOT_VALID_FOR_ACCUMULATE} ({storedKey?.label})
          </p>
        )}
      </Field>
      <Field label={texts.EQUIVALENT}>
        <Select
          label={texts.EQUIVALENT}
          options={equivs}
          value={priceBasis}
          isDisabled={equivs.length < 2}
          onSelectionChange={filter.setPriceBasis}
        />
      </Field>
      <Field label={texts.IDS_ST_OFTHESE_ADV_PASSED}>
        <Select
          label={texts.IDS_ST_OFTHESE_ADV_PASSED}
          options={periods}
          value={findOptionOrFirst(periods, filter.periods)}
          onSelectionChange={({ value }) => filter.setPeriods(value)}
        />
      </Field>
      <Dates filter={filter} />
      <Field label={texts.IDS_BTN_DIM_FILTERS}>
        <PillBox
          className="dynamic-filters-filter-pillbox"
          pills={pills}
          actionLabel={texts.IDS_BTN_DIM_FILTERS}
          actionHandler={filter.openFiltersDialog}
          removeHandler={({ item }) => filter.includedFilters.remove(item)}
          clearHandler={filter.includedFilters.clear}
        />
      </Field>
      <Field label={texts.DYNAMICALLY_APPLIED_FILTERS}>
        <MultiSelect
          label={texts.DYNAMICALLY_APPLIED_FILTERS}
          className="embedded-select-multi-select-container"
          classNamePrefix="embedded-select-multi-select"
          maxMenuHeight={150}
          options={filterKinds}
          value={applied}
          onSelectionChange={(chosen) =>
            filter.setAppliedFilterKinds(chosen.map(({ value }) => value))
          }
        />
        {summary && (
          <span className="date-range-label dynamic-filters-summary" title={summary}>
            {summary}
          </span>
        )}
      </Field>
    </div>
  );
});

const Dates = observer(function Dates({ filter }: Props) {
  const texts = useEmbeddedTexts();
  const dates = toOptions(texts, DATE_RANGES);
  return (
    <Field label={texts.IDS_ST_DATE_RANGE}>
      <Select
        label={texts.IDS_ST_DATE_RANGE}
        options={dates}
        value={findOptionOrFirst(dates, String(!filter.hasOwnDates))}
        onSelectionChange={({ value }) => filter.addOrRemoveOwnDates(value === "false")}
      />
      {filter.hasOwnDates && (
        <button
          type="button"
          className="dynamic-filters-dates"
          title={texts.EDIT}
          onClick={filter.openDateDialog}
        >
          <Icon src="editg.svg" className="text-primary icon-button edit-icon grid-edit-button" />
          <span className="date-range-label">{filter.dateSetup?.name}</span>
        </button>
      )}
    </Field>
  );
});
