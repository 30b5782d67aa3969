import { describeBenchmarked } from "./benchmarking/benchmarkingOptions.ts";
import { AppState } from "./host/AppState.tsx";
import { ImportStateProvider } from "./import-dashboard/ImportStateProvider.tsx";
import { QuickActionState } from "./quick-actions/QuickActionState.tsx";
import { WidgetState } from "./widget/WidgetState.tsx";
import { later } from "./window/later.tsx";

/* All views, by the names that host pages use. The code of most views is loaded when they are first drawn. */

/** State that is shared by the views inside. All of these must be inside `AppState`. */
export const states = {
  AppState,
  WidgetState,
  QuickActionState,
  GridState: later(() => import("./grid/GridContainer.tsx"), "GridStateProvider"),
  MultiSortState: later(() => import("./grid-dialogs/sort/MultiSortView.tsx"), "MultiSortState"),
  DynamicFilterState: later(
    () => import("./dynamic-filters/DynamicFilterBuilderBody.tsx"),
    "DynamicFilterState",
    // A new filter has no id until it is saved.
    ({ existingDynamicFilter }) => [existingDynamicFilter?.filterId].filter(Boolean),
  ),
  // Not loaded later, because it must hear the page's events while its view is loading.
  ImportState: ImportStateProvider,
  MergeCollectionState: later(
    () => import("./merging/MergeCollectionsView.tsx"),
    "MergeCollectionState",
    ({ collections }) => [collections],
  ),
  ImageManagerState: later(() => import("./image-manager/ImageLibrary.tsx"), "ImageLibrary"),
};

/** Views that are part of the page, not dialogs. */
export const containers = {
  DynamicLayout: later(() => import("./dynamic-layout/DynamicLayout.tsx"), "DynamicLayout"),
  GridContainer: later(() => import("./grid/GridContainer.tsx"), "GridContainer"),
  TrellisChartContainer: later(
    () => import("./trellis/TrellisChartContainer.tsx"),
    "TrellisChartContainer",
  ),
  QuickActionPicker: later(
    () => import("./quick-actions/QuickActionPicker.tsx"),
    "QuickActionPicker",
  ),
  QuickExpressions: later(
    () => import("./quick-expressions/QuickExpressions.tsx"),
    "QuickExpressions",
  ),
  DynamicFilterBuilderBody: later(
    () => import("./dynamic-filters/DynamicFilterBuilderBody.tsx"),
    "DynamicFilterBuilderBody",
  ),
};

/**
 * Dialogs, each in a window of the host page. The listed properties are initial values: if the page passes
 * others, the dialog is about something else, and starts again.
 */
export const dialogs = {
  HeaderCustomizationDialog: later(
    () => import("./grid-dialogs/header/HeaderCustomizationDialog.tsx"),
    "HeaderCustomizationDialog",
    ({ previousCustomHeaderConfig, appliedFilters, dateSetupId }) => [
      previousCustomHeaderConfig,
      appliedFilters,
      dateSetupId,
    ],
  ),
  GridPrecisionDialog: later(
    () => import("./grid-dialogs/precision/GridPrecisionDialog.tsx"),
    "GridPrecisionDialog",
  ),
  MultiSortView: later(() => import("./grid-dialogs/sort/MultiSortView.tsx"), "MultiSortView"),
  TemporalOverrideView: later(
    () => import("./grid-dialogs/time-frames/TemporalOverrideView.tsx"),
    "TemporalOverrideView",
  ),
  SparklineSetupDialog: later(
    () => import("./grid-dialogs/sparkline/SparklineSetupDialog.tsx"),
    "SparklineSetupDialog",
    ({ sparkLineOptions }) => [sparkLineOptions],
  ),
  DateDisplayDialog: later(
    () => import("./grid-dialogs/date-display/DateDisplayDialog.tsx"),
    "DateDisplayDialog",
    ({ dateDescription, dateDetailed, dateIncludeDayOfWeek }) => [
      dateDescription,
      dateDetailed,
      dateIncludeDayOfWeek,
    ],
  ),
  EditExceptionColumnsDialog: later(
    () => import("./exceptions/EditExceptionColumnsDialog.tsx"),
    "EditExceptionColumnsDialog",
  ),
  ExceptionChartDrillingDialog: later(
    () => import("./exceptions/ExceptionChartDrillingDialog.tsx"),
    "ExceptionChartDrillingDialog",
  ),
  WidgetLinkingView: later(
    () => import("./widget-linking/WidgetLinkingView.tsx"),
    "WidgetLinkingView",
    ({ widgetLinkingData }) => [widgetLinkingData],
  ),
  ContentEditor: later(() => import("./content-editor/ContentEditor.tsx"), "ContentEditor"),
  ContentEditorDialog: later(
    () => import("./content-editor/ContentEditorDialog.tsx"),
    "ContentEditorDialog",
    ({ content }) => [content],
  ),
  FiltersDialogView: later(
    () => import("./recipient-filters/FiltersDialogView.tsx"),
    "FiltersDialogView",
    ({ initialFilterItemsArray }) => [initialFilterItemsArray ?? []],
  ),
  ImageManagerDialog: later(
    () => import("./image-manager/ImageManagerDialog.tsx"),
    "ImageManagerDialog",
    ({ originalSelectedImage }) => [originalSelectedImage],
  ),
  ImageManagerRenameView: later(
    () => import("./image-manager/rename/ImageManagerRenameView.tsx"),
    "ImageManagerRenameView",
    ({ imageNode }) => [imageNode],
  ),
  ImportFromDashboardDialog: later(
    () => import("./import-dashboard/ImportFromDashboardDialog.tsx"),
    "ImportFromDashboardDialog",
  ),
  MergeCollectionsView: later(
    () => import("./merging/MergeCollectionsView.tsx"),
    "MergeCollectionsView",
  ),
  AdvancedBenchmarkingDialog: later(
    () => import("./benchmarking/AdvancedBenchmarkingDialog.tsx"),
    "AdvancedBenchmarkingDialog",
    ({ filter }) => describeBenchmarked(filter),
  ),
  AdvancedLookupCompareView: later(
    () => import("./lookups/AdvancedLookupCompareView.tsx"),
    "AdvancedLookupCompareView",
    ({ initialSelectedLookupId }) => [initialSelectedLookupId],
  ),
  DiagnosticsDialog: later(
    () => import("./diagnostics/DiagnosticsDialog.tsx"),
    "DiagnosticsDialog",
  ),
};
