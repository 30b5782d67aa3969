import type { PickerOption } from "../../../shared/ui/choices/ListPicker.ts";
import type { App } from "../../app/App.ts";
import { getPropertyMenuOptions } from "../../connection/WidgetTypeConfigs.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { WidgetProperties } from "../../widgets/WidgetProperties.ts";

/**
 * Returns the types that the user can choose for a widget's chart. Empty while the widget is shown as a grid.
 */
export function listChartTypes({ session }: App, { kind, properties }: Widget): PickerOption[] {
  const configs = session.response?.widgetTypeConfigs ?? {};
  const options = getPropertyMenuOptions(configs, kind, properties?.mode ?? "", "showChartType");
  return options.map(({ name, display = name }) => ({ text: display, value: name }));
}

/**
 * Adds the new chart type to the widget's steps, so that later requests repeat it. Does nothing if the widget
 * still has its previous properties, because the answer then contained none.
 */
export function addChartTypeStep(
  { parameters, findCurrentWidget, saveToHistory }: Dashboard,
  widget: Widget,
  previousProperties: WidgetProperties | undefined,
): void {
  const { id, properties } = findCurrentWidget(widget);
  if (!properties || properties === previousProperties) return;
  const { showChartType } = properties;
  // Add this step only after the answer has arrived. If the server has restarted, its answer resets the
  // widget's parameters.
  parameters.addDrillStep(id, { widgetProperties: JSON.stringify({ showChartType }) });
  saveToHistory();
}
