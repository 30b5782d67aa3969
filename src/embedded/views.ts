import { listBenchmarkingValues } from "./benchmarking/benchmarkingOptions.ts";
import { AppState } from "./host/AppState.tsx";
import { ImportStateProvider } from "./import-dashboard/ImportStateProvider.tsx";
import { QuickActionState } from "./quick-actions/QuickActionState.tsx";
import { WidgetState } from "./widget/WidgetState.tsx";
import { lazyView } from "./window/lazyView.tsx";

/* All views, by the names that host pages use. The code of most views is loaded when they are first drawn. */

/** These components hold state that the views inside them share. All of them must be inside `AppState`. */
export const states = {
  AppState,
  WidgetState,
  QuickActionState,
  GridState: lazyView(() => import("./grid/GridContainer.tsx"), "GridStateProvider"),
  MultiSortState: lazyView(() => import("./grid-dialogs/sort/MultiSortView.tsx"), "MultiSortState"),
  DynamicFilterState: lazyView(
    () => import("./dynamic-filters/DynamicFilterBuilderBody.tsx"),
    "DynamicFilterState",
    // A new filter has no id until it is saved. Its first id must not restart the view.
    ({ existingDynamicFilter }) => [existingDynamicFilter?.filterId].filter(Boolean),
  ),
  // Loaded at once, because it must notice the page's events while the view inside is still loading.
  ImportState: ImportStateProvider,
  MergeCollectionState: lazyView(
    () => import("./merging/MergeCollectionsView.tsx"),
    "MergeCollectionState",
    ({ collections }) => [collections],
  ),
  ImageManagerState: lazyView(() => import("./image-manager/ImageLibrary.tsx"), "ImageLibrary"),
};

/** Views that are part of the page, not dialogs. */
export const containers = {
  DynamicLayout: lazyView(() => import("./dynamic-layout/DynamicLayout.tsx"), "DynamicLayout"),
  GridContainer: lazyView(() => import("./grid/GridContainer.tsx"), "GridContainer"),
  TrellisChartContainer: lazyView(
    () => import("./trellis/TrellisChartContainer.tsx"),
    "TrellisChartContainer",
  ),
  QuickActionPicker: lazyView(
    () => import("./quick-actions/QuickActionPicker.tsx"),
    "QuickActionPicker",
  ),
  QuickExpressions: lazyView(
    () => import("./quick-expressions/QuickExpressions.tsx"),
    "QuickExpressions",
  ),
  DynamicFilterBuilderBody: lazyView(
    () => import("./dynamic-filters/DynamicFilterBuilderBody.tsx"),
    "DynamicFilterBuilderBody",
  ),
};

/**
 * Dialogs, each in a window of the host page. The listed properties are initial values: if the page passes
 * others, the dialog is about something else, and starts again.
 */
export const dialogs = {
  HeaderCustomizationDialog: lazyView(
    () => import("./grid-dialogs/header/HeaderCustomizationDialog.tsx"),
    "HeaderCustomizationDialog",
    ({ previousCustomHeaderConfig, appliedFilters, dateSetupId }) => [
      previousCustomHeaderConfig,
      appliedFilters,
      dateSetupId,
    ],
  ),
  GridPrecisionDialog: lazyView(
    () => import("./grid-dialogs/precision/GridPrecisionDialog.tsx"),
    "GridPrecisionDialog",
  ),
  MultiSortView: lazyView(() => import("./grid-dialogs/sort/MultiSortView.tsx"), "MultiSortView"),
  TemporalOverrideView: lazyView(
    () => import("./grid-dialogs/time-frames/TemporalOverrideView.tsx"),
    "TemporalOverrideView",
  ),
  SparklineSetupDialog: lazyView(
    () => import("./grid-dialogs/sparkline/SparklineSetupDialog.tsx"),
    "SparklineSetupDialog",
    ({ sparkLineOptions }) => [sparkLineOptions],
  ),
  DateDisplayDialog: lazyView(
    () => import("./grid-dialogs/date-display/DateDisplayDialog.tsx"),
    "DateDisplayDialog",
    ({ dateDescription, dateDetailed, dateIncludeDayOfWeek }) => [
      dateDescription,
      dateDetailed,
      dateIncludeDayOfWeek,
    ],
  ),
  EditExceptionColumnsDialog: lazyView(
    () => import("./exceptions/EditExceptionColumnsDialog.tsx"),
    "EditExceptionColumnsDialog",
  ),
  ExceptionChartDrillingDialog: lazyView(
    () => import("./exceptions/ExceptionChartDrillingDialog.tsx"),
    "ExceptionChartDrillingDialog",
  ),
  WidgetLinkingView: lazyView(
    () => import("./widget-linking/WidgetLinkingView.tsx"),
    "WidgetLinkingView",
    ({ widgetLinkingData }) => [widgetLinkingData],
  ),
  ContentEditor: lazyView(() => import("./content-editor/ContentEditor.tsx"), "ContentEditor"),
  ContentEditorDialog: lazyView(
    () => import("./content-editor/ContentEditorDialog.tsx"),
    "ContentEditorDialog",
    ({ content }) => [content],
  ),
  FiltersDialogView: lazyView(
    () => import("./recipient-filters/FiltersDialogView.tsx"),
    "FiltersDialogView",
    ({ initialFilterItemsArray }) => [initialFilterItemsArray ?? []],
  ),
  ImageManagerDialog: lazyView(
    () => import("./image-manager/ImageManagerDialog.tsx"),
    "ImageManagerDialog",
    ({ originalSelectedImage }) => [originalSelectedImage],
  ),
  ImageManagerRenameView: lazyView(
    () => import("./image-manager/rename/ImageManagerRenameView.tsx"),
    "ImageManagerRenameView",
    ({ imageNode }) => [imageNode],
  ),
  ImportFromDashboardDialog: lazyView(
    () => import("./import-dashboard/ImportFromDashboardDialog.tsx"),
    "ImportFromDashboardDialog",
  ),
  MergeCollectionsView: lazyView(
    () => import("./merging/MergeCollectionsView.tsx"),
    "MergeCollectionsView",
  ),
  AdvancedBenchmarkingDialog: lazyView(
    () => import("./benchmarking/AdvancedBenchmarkingDialog.tsx"),
    "AdvancedBenchmarkingDialog",
    ({ filter }) => listBenchmarkingValues(filter),
  ),
  AdvancedLookupCompareView: lazyView(
    () => import("./lookups/AdvancedLookupCompareView.tsx"),
    "AdvancedLookupCompareView",
    ({ initialSelectedLookupId }) => [initialSelectedLookupId],
  ),
  DiagnosticsDialog: lazyView(
    () => import("./diagnostics/DiagnosticsDialog.tsx"),
    "DiagnosticsDialog",
  ),
};
