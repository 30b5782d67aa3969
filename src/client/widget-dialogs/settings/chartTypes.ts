import type { PickerOption } from "../../../shared/ui/choices/ListPicker.ts";
import type { App } from "../../app/App.ts";
import { getPropertyMenuOptions } from "../../connection/WidgetTypeConfigs.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { WidgetProperties } from "../../widgets/WidgetProperties.ts";

/** The forms that the chart of a widget can take, as long as it shows one. */
export function listChartTypes({ session }: App, { kind, properties }: Widget): PickerOption[] {
  const configs = session.response?.widgetTypeConfigs ?? {};
  const options = getPropertyMenuOptions(configs, kind, properties?.mode ?? "", "showChartType");
  return options.map(({ name, display = name }) => ({ text: display, value: name }));
}

/**
 * Later requests repeat the type that the server has made of the chosen one. `before` is what the
 * widget had until then: without anything new the server has not said.
 */
export function rememberChartType(
  { parameters, presentOf, remember }: Dashboard,
  widget: Widget,
  before: WidgetProperties | undefined,
): void {
  const { id, properties } = presentOf(widget);
  if (!properties || properties === before) return;
  const { showChartType } = properties;
  // With its answer the server may have begun anew, and the parameters with it.
  parameters.applyDownlevel(id, { widgetProperties: JSON.stringify({ showChartType }) });
  remember();
}
