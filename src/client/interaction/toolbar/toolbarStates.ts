import type { Disabled } from "../../widgets/WidgetHost.ts";

/** What takes the place of the dashboard's toolbar, and what is disabled meanwhile. */
export const toolbarStates = {
  none: {},
  dates: { drilling: true, search: true, dateChange: true, gridView: true },
  rows: { drilling: true, search: true, dateChange: true, chartView: true },
} as const satisfies { readonly [state: string]: Disabled };

export type ToolbarState = keyof typeof toolbarStates;
