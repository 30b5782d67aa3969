import type { DisabledActions } from "../../widgets/WidgetHost.ts";

export const disabledDuringSelection = {
  none: {},
  dates: { drilling: true, search: true, dateChange: true, gridView: true },
  rows: { drilling: true, search: true, dateChange: true, chartView: true },
} as const satisfies { readonly [state: string]: DisabledActions };

export type SelectionKind = keyof typeof disabledDuringSelection;
