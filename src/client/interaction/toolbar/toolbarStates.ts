import type { DisabledActions } from "../../widgets/WidgetHost.ts";

export const toolbarStates = {
  none: {},
  dates: { drilling: true, search: true, dateChange: true, gridView: true },
  rows: { drilling: true, search: true, dateChange: true, chartView: true },
} as const satisfies { readonly [state: string]: DisabledActions };

export type ToolbarState = keyof typeof toolbarStates;
