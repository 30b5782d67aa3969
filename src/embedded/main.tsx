import { configure } from "mobx";
import { type ComponentType, lazy, StrictMode, Suspense } from "react";
import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import "./styles/base.css";
import "../shared/ui/design.css";
import "./styles/design.css";
import { AppState, type AppStateSettings } from "./host/AppState.tsx";
import type { WidgetRecord } from "./host/hostPage.ts";
import { makeMessageBox } from "./host/messageBox.tsx";
import { applyAnonymousFilter } from "./recipient-filters/anonymousFilters.ts";
import { canRemoveFilterItem } from "./recipient-filters/permissions.ts";
import { EmbeddedTextsProvider } from "./text/EmbeddedTextsContext.tsx";
import { loadPageTexts } from "./text/pageTexts.ts";
import { WidgetState } from "./widget/WidgetState.tsx";

configure({ enforceActions: "never" });

const later = <Props,>(load: () => Promise<ComponentType<Props>>) =>
  lazy(async () => ({ default: await load() }));

/** The views by the names under which pages mount them. Each comes when it is first drawn. */
const views = {
  "containers.DynamicLayout": later(
    async () => (await import("./dynamic-layout/DynamicLayout.tsx")).DynamicLayout,
  ),
  "containers.QuickExpressions": later(
    async () => (await import("./quick-expressions/QuickExpressions.tsx")).QuickExpressions,
  ),
  "dialogs.ImportFromDashboardDialog": later(
    async () =>
      (await import("./import-dashboard/ImportFromDashboardDialog.tsx")).ImportFromDashboardDialog,
  ),
  "containers.QuickActionPicker": later(
    async () => (await import("./quick-actions/QuickActionPicker.tsx")).QuickActionPicker,
  ),
  "dialogs.WidgetLinkingView": later(
    async () => (await import("./widget-linking/WidgetLinkingView.tsx")).WidgetLinkingView,
  ),
  "dialogs.ContentEditorDialog": later(
    async () => (await import("./content-editor/ContentEditorDialog.tsx")).ContentEditorDialog,
  ),
  "dialogs.EditExceptionColumnsDialog": later(
    async () =>
      (await import("./exceptions/EditExceptionColumnsDialog.tsx")).EditExceptionColumnsDialog,
  ),
  "dialogs.ExceptionChartDrillingDialog": later(
    async () =>
      (await import("./exceptions/ExceptionChartDrillingDialog.tsx")).ExceptionChartDrillingDialog,
  ),
  "dialogs.DiagnosticsDialog": later(
    async () => (await import("./diagnostics/DiagnosticsDialog.tsx")).DiagnosticsDialog,
  ),
  "dialogs.ImageManagerDialog": later(
    async () => (await import("./image-manager/ImageManagerDialog.tsx")).ImageManagerDialog,
  ),
  "dialogs.ImageManagerRenameView": later(
    async () =>
      (await import("./image-manager/rename/ImageManagerRenameView.tsx")).ImageManagerRenameView,
  ),
  "dialogs.AdvancedBenchmarkingDialog": later(
    async () =>
      (await import("./benchmarking/AdvancedBenchmarkingDialog.tsx")).AdvancedBenchmarkingDialog,
  ),
  "dialogs.AdvancedLookupCompareView": later(
    async () => (await import("./lookups/AdvancedLookupCompareView.tsx")).AdvancedLookupCompareView,
  ),
  "dialogs.MergeCollectionsView": later(
    async () => (await import("./merging/MergeCollectionsView.tsx")).MergeCollectionsView,
  ),
  "dialogs.GridPrecisionDialog": later(
    async () =>
      (await import("./grid-dialogs/precision/GridPrecisionDialog.tsx")).GridPrecisionDialog,
  ),
  "dialogs.MultiSortDialog": later(
    async () => (await import("./grid-dialogs/sort/MultiSortDialog.tsx")).MultiSortDialog,
  ),
  "dialogs.HeaderCustomizationDialog": later(
    async () =>
      (await import("./grid-dialogs/header/HeaderCustomizationDialog.tsx"))
        .HeaderCustomizationDialog,
  ),
  "dialogs.TemporalOverrideView": later(
    async () =>
      (await import("./grid-dialogs/time-frames/TemporalOverrideView.tsx")).TemporalOverrideView,
  ),
  "dialogs.SparklineSetupDialog": later(
    async () =>
      (await import("./grid-dialogs/sparkline/SparklineSetupDialog.tsx")).SparklineSetupDialog,
  ),
  "dialogs.DateDisplayDialog": later(
    async () =>
      (await import("./grid-dialogs/date-display/DateDisplayDialog.tsx")).DateDisplayDialog,
  ),
  "widgets.TrellisChartContainer": later(
    async () => (await import("./trellis/TrellisChartContainer.tsx")).TrellisChartContainer,
  ),
  "dialogs.DynamicFilterDialog": later(
    async () => (await import("./dynamic-filters/DynamicFilterDialog.tsx")).DynamicFilterDialog,
  ),
  "dialogs.FiltersDialogView": later(
    async () => (await import("./recipient-filters/FiltersDialogView.tsx")).FiltersDialogView,
  ),
  "widgets.GridWidgetView": later(
    async () => (await import("./grid/GridWidgetView.tsx")).GridWidgetView,
  ),
} as const;

export type ViewName = keyof typeof views;

interface Settings extends AppStateSettings {
  /** For the views of one widget. */
  readonly widgetRecord?: WidgetRecord;
}

const texts = loadPageTexts();
const roots = new WeakMap<Element, Promise<Root>>();

async function makeRoot(element: Element): Promise<Root> {
  element.classList.add("embedded-view");
  await texts;
  return createRoot(element);
}

/** What the page finds as the global `EmbeddedViews`. */
const embeddedViews = {
  /**
   * Shows a view in an element of the page, or shows it there again with other properties. It
   * keeps its state, the host and the dashboard of the first time.
   */
  draw(element: Element, name: ViewName, properties: object, settings: Settings): void {
    const { widgetRecord, ...appSettings } = settings;
    const View = views[name] as ComponentType<object> | undefined;
    if (!View) throw new Error(`There is no view ${name}.`);
    const isDrawn = roots.has(element);
    const root = roots.get(element) ?? makeRoot(element);
    roots.set(element, root);
    Promise.all([root, texts]).then(([ready, words]) => {
      if (roots.get(element) !== root) return;
      const view = (
        <StrictMode>
          <EmbeddedTextsProvider texts={words}>
            <AppState {...appSettings}>
              <Suspense>
                {widgetRecord ? (
                  <WidgetState widgetRecord={widgetRecord}>
                    <View {...properties} />
                  </WidgetState>
                ) : (
                  <View {...properties} />
                )}
              </Suspense>
            </AppState>
          </EmbeddedTextsProvider>
        </StrictMode>
      );
      // Whoever opens a view by a key may type on at once, so a change is there before the next one.
      if (isDrawn) flushSync(() => ready.render(view));
      else ready.render(view);
    }, reportError);
  },

  /** Ends a view, and what it holds open. */
  remove(element: Element): void {
    roots.get(element)?.then((root) => root.unmount(), reportError);
    roots.delete(element);
  },

  /** For the page's own lists of filters. */
  applyAnonymousFilter,
  canRemoveFilterItem,
};

export type EmbeddedViews = typeof embeddedViews;

declare global {
  var EmbeddedViews: EmbeddedViews;
}

globalThis.EmbeddedViews = embeddedViews;
globalThis.MessageBox = makeMessageBox(texts);
// A module runs after the page's own scripts, which may be waiting.
dispatchEvent(new Event("embeddedviewsready"));
