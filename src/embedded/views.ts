import { AppState } from "./host/AppState.tsx";
import { QuickActionState } from "./quick-actions/QuickActionState.tsx";
import { WidgetState } from "./widget/WidgetState.tsx";
import { later } from "./window/later.tsx";

/*
 * The views by the names under which pages mount them. Each comes when it is first drawn.
 */

/** Stand around other views, which share what they hold. All stand in `AppState`. */
export const states = {
  AppState,
  WidgetState,
  QuickActionState,
  GridState: later(async () => (await import("./grid/GridContainer.tsx")).GridStateProvider),
  MultiSortState: later(
    async () => (await import("./grid-dialogs/sort/MultiSortView.tsx")).MultiSortState,
  ),
  DynamicFilterState: later(
    async () => (await import("./dynamic-filters/DynamicFilterBuilderBody.tsx")).DynamicFilterState,
  ),
  ImportState: later(
    async () =>
      (await import("./import-dashboard/ImportFromDashboardDialog.tsx")).ImportStateProvider,
  ),
  MergeCollectionState: later(
    async () => (await import("./merging/MergeCollectionsView.tsx")).MergeCollectionState,
  ),
  ImageManagerState: later(
    async () => (await import("./image-manager/ImageLibrary.tsx")).ImageLibrary,
  ),
};

/** Parts of the page. */
export const containers = {
  DynamicLayout: later(
    async () => (await import("./dynamic-layout/DynamicLayout.tsx")).DynamicLayout,
  ),
  GridContainer: later(async () => (await import("./grid/GridContainer.tsx")).GridContainer),
  TrellisChartContainer: later(
    async () => (await import("./trellis/TrellisChartContainer.tsx")).TrellisChartContainer,
  ),
  QuickActionPicker: later(
    async () => (await import("./quick-actions/QuickActionPicker.tsx")).QuickActionPicker,
  ),
  QuickExpressions: later(
    async () => (await import("./quick-expressions/QuickExpressions.tsx")).QuickExpressions,
  ),
  DynamicFilterBuilderBody: later(
    async () =>
      (await import("./dynamic-filters/DynamicFilterBuilderBody.tsx")).DynamicFilterBuilderBody,
  ),
};

/** Each stands in a window of the page. */
export const dialogs = {
  HeaderCustomizationDialog: later(
    async () =>
      (await import("./grid-dialogs/header/HeaderCustomizationDialog.tsx"))
        .HeaderCustomizationDialog,
  ),
  GridPrecisionDialog: later(
    async () =>
      (await import("./grid-dialogs/precision/GridPrecisionDialog.tsx")).GridPrecisionDialog,
  ),
  MultiSortView: later(
    async () => (await import("./grid-dialogs/sort/MultiSortView.tsx")).MultiSortView,
  ),
  TemporalOverrideView: later(
    async () =>
      (await import("./grid-dialogs/time-frames/TemporalOverrideView.tsx")).TemporalOverrideView,
  ),
  SparklineSetupDialog: later(
    async () =>
      (await import("./grid-dialogs/sparkline/SparklineSetupDialog.tsx")).SparklineSetupDialog,
  ),
  DateDisplayDialog: later(
    async () =>
      (await import("./grid-dialogs/date-display/DateDisplayDialog.tsx")).DateDisplayDialog,
  ),
  EditExceptionColumnsDialog: later(
    async () =>
      (await import("./exceptions/EditExceptionColumnsDialog.tsx")).EditExceptionColumnsDialog,
  ),
  ExceptionChartDrillingDialog: later(
    async () =>
      (await import("./exceptions/ExceptionChartDrillingDialog.tsx")).ExceptionChartDrillingDialog,
  ),
  WidgetLinkingView: later(
    async () => (await import("./widget-linking/WidgetLinkingView.tsx")).WidgetLinkingView,
  ),
  ContentEditor: later(
    async () => (await import("./content-editor/ContentEditor.tsx")).ContentEditor,
  ),
  ContentEditorDialog: later(
    async () => (await import("./content-editor/ContentEditorDialog.tsx")).ContentEditorDialog,
  ),
  FiltersDialogView: later(
    async () => (await import("./recipient-filters/FiltersDialogView.tsx")).FiltersDialogView,
  ),
  ImageManagerDialog: later(
    async () => (await import("./image-manager/ImageManagerDialog.tsx")).ImageManagerDialog,
  ),
  ImageManagerRenameView: later(
    async () =>
      (await import("./image-manager/rename/ImageManagerRenameView.tsx")).ImageManagerRenameView,
  ),
  ImportFromDashboardDialog: later(
    async () =>
      (await import("./import-dashboard/ImportFromDashboardDialog.tsx")).ImportFromDashboardDialog,
  ),
  MergeCollectionsView: later(
    async () => (await import("./merging/MergeCollectionsView.tsx")).MergeCollectionsView,
  ),
  AdvancedBenchmarkingDialog: later(
    async () =>
      (await import("./benchmarking/AdvancedBenchmarkingDialog.tsx")).AdvancedBenchmarkingDialog,
  ),
  AdvancedLookupCompareView: later(
    async () => (await import("./lookups/AdvancedLookupCompareView.tsx")).AdvancedLookupCompareView,
  ),
  DiagnosticsDialog: later(
    async () => (await import("./diagnostics/DiagnosticsDialog.tsx")).DiagnosticsDialog,
  ),
};
