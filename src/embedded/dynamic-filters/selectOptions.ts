import type { Option } from "../controls/choices/Select.tsx";
import type { EmbeddedTexts } from "../text/embeddedTexts.ts";

type TextKeysByValue = Readonly<Record<string, keyof EmbeddedTexts>>;

/** The figures of a measure that a rule can test, such as that of the last period. */
export const PARAMETERS: TextKeysByValue = {
  this: "IDS_ST_OFTHESE_ADV_TIME_THIS",
  last: "IDS_ST_OFTHESE_ADV_TIME_LAST",
  diff: "IDS_EXCP_TEST_TYPE_DIFFERENCE",
  change: "IDS_SORT_DLG_RB_PERC_CHANGE",
};

/** The periods in which the rules must be true. */
export const PERIODS: TextKeysByValue = {
  allTotal: "ALL_PERIODS_IN_TOTAL",
  firstAndLastTimeFrames: "FIRST_AND_LAST_PERIOD",
  firstTimeFrame: "FIRST_TIME_PERIOD",
  lastTimeFrame: "LAST_TIME_PERIOD",
  any: "ANY_PERIOD_INDIVIDUALLY",
  all: "ALL_PERIODS_INDIVIDUALLY",
};

export const DATE_RANGES: TextKeysByValue = {
  true: "DYNAMIC_DATE_RANGE",
  false: "SPECIFIC_DATE_RANGE",
};

export const APPLIED_FILTERS: TextKeysByValue = {
  workspace: "WORKSPACE",
  downlevel: "IDS_DLG_TTL_DOWNLEVEL",
  widget: "WIDGET",
  widgetLinking: "WIDGET_LINKING",
  recipient: "NOTIFICATION",
};

export function listOperators(texts: EmbeddedTexts): readonly Option[] {
  return [
    { value: "greaterThan", label: ">" },
    { value: "greaterThanOrEqual", label: ">=" },
    { value: "lessThan", label: "<" },
    { value: "lessThanOrEqual", label: "<=" },
    { value: "equal", label: "=" },
    { value: "notEqual", label: "≠" },
    { value: "between", label: texts.MEASURE_CRITERIA_INSIDE_RANGE },
    { value: "notBetween", label: texts.MEASURE_CRITERIA_OUTSIDE_RANGE },
  ];
}

export function findOptionOrFirst(options: readonly Option[], value: string): Option | null {
  return options.find((option) => option.value === value) ?? options[0] ?? null;
}
