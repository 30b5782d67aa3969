import type { PickerOption } from "../../../shared/ui/choices/ListPicker.ts";
import type { App } from "../../app/App.ts";
import { getPropertyMenuOptions } from "../../connection/WidgetTypeConfigs.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { WidgetProperties } from "../../widgets/WidgetProperties.ts";

/** Returns the types that the user can choose for a widget's chart. Empty while the widget shows its grid. */
export function listChartTypes({ session }: App, { kind, properties }: Widget): PickerOption[] {
  const configs = session.response?.widgetTypeConfigs ?? {};
  const options = getPropertyMenuOptions(configs, kind, properties?.mode ?? "", "showChartType");
  return options.map(({ name, display = name }) => ({ text: display, value: name }));
}

/**
 * Makes later requests repeat the chart type that the server has set. `before` contains the widget's
 * properties before the change. If they are still the same object, the answer contained no new ones.
 */
export function rememberChartType(
  { parameters, findCurrentWidget, saveToHistory }: Dashboard,
  widget: Widget,
  before: WidgetProperties | undefined,
): void {
  const { id, properties } = findCurrentWidget(widget);
  if (!properties || properties === before) return;
  const { showChartType } = properties;
  // Add this step only after the answer. If the server has restarted, the answer also resets the parameters.
  parameters.applyDownlevel(id, { widgetProperties: JSON.stringify({ showChartType }) });
  saveToHistory();
}
