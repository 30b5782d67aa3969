import type { Texts } from "../../../shared/text/texts.ts";
import type { App } from "../../app/App.ts";
import type { WidgetTypeConfig } from "../../connection/WidgetTypeConfigs.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { DialogOptions, WidgetDialog } from "../DialogCard.ts";
import { DateDialog } from "../dates/DateDialog.ts";
import { GroupByDialog } from "../groups/GroupByDialog.ts";
import { MeasuresDialog } from "../measures/MeasuresDialog.ts";
import { readMeasureEntries } from "../measures/measureEntries.ts";
import { SettingsDialog } from "../settings/SettingsDialog.ts";
import { WidgetTypePicker } from "../types/WidgetTypePicker.ts";
import { hasMeasuresDialog, hasSettingsDialog } from "./availableDialogs.ts";

export interface RibbonButton {
  readonly id: string;
  readonly icon: string;
  readonly text: keyof Texts;
  readonly className: string;
  readonly cardClassName: string;
  readonly DialogClass: new (
    app: App,
    dashboard: Dashboard,
    widget: Widget,
    options: DialogOptions,
  ) => WidgetDialog;
  /** Whether widgets with this configuration have the button. */
  readonly isOffered: (config: WidgetTypeConfig) => boolean;
  /**
   * Whether the widget already has the data that the dialog needs. By default true, because most dialogs load
   * their data from the server.
   */
  readonly isReady?: (widget: Widget) => boolean;
}

export const RIBBON_BUTTONS: readonly RibbonButton[] = [
  {
    id: "widgetTypeRibbonButton",
    icon: "analysis.svg",
    text: "IDS_MACRO_CHART",
    className: "ribbon-button-widget-type",
    cardClassName: "explore-widget-type-picker",
    DialogClass: WidgetTypePicker,
    isOffered: () => true,
  },
  {
    id: "groupBy",
    icon: "groupby.svg",
    text: "GROUP_BY",
    className: "ribbon-button-by",
    cardClassName: "explore-group-by-dialog",
    DialogClass: GroupByDialog,
    isOffered: ({ toolkitSubsectionConfigs }) => Boolean(toolkitSubsectionConfigs?.groupBy),
  },
  {
    id: "dateRibbonButton",
    icon: "calendar.svg",
    text: "IDS_DATE",
    className: "ribbon-button-date",
    cardClassName: "explore-date-dialog",
    DialogClass: DateDialog,
    isOffered: ({ toolkitSubsectionConfigs }) => Boolean(toolkitSubsectionConfigs?.date),
  },
  {
    id: "measures",
    icon: "measure.svg",
    text: "MEASURES",
    className: "ribbon-button-measure",
    cardClassName: "explore-advanced-measure-dialog",
    DialogClass: MeasuresDialog,
    isOffered: hasMeasuresDialog,
    // The request contains all measures. If the current ones are unknown, an added measure would replace
    // them.
    isReady: ({ context }) => readMeasureEntries(context?.parameters) !== undefined,
  },
  {
    id: "settingsRibbonButton",
    icon: "settingsb.svg",
    text: "SETTINGS",
    className: "ribbon-button-settings",
    cardClassName: "explore-settings-dialog",
    DialogClass: SettingsDialog,
    isOffered: hasSettingsDialog,
  },
];
