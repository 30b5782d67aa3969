import { toObject, toObjects } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import {
  readBoolean,
  readId,
  readList,
  readLooseObject,
  readObject,
  readText,
  readTextOrNumber,
} from "../../shared/core/readers.ts";
import { firePageEvent } from "../host/events.ts";
import { getMessageOrRedirect, reportFailure } from "../host/failures.ts";
import type { WidgetId } from "../host/HostApi.ts";
import { answerIfDashboardOpen, getSid } from "../host/page.ts";
import {
  buildServerAddress,
  isTemporaryFailure,
  type RequestFailure,
  request,
} from "../host/request.ts";
import { getResourceText } from "../text/pageTexts.ts";
import { DialogExchange } from "../window/DialogExchange.ts";

/** Something that the user can import. All other fields from the server are sent back unchanged. */
export interface Selectable {
  readonly selected?: boolean;
  readonly [field: string]: unknown;
}

export interface ImportWidget extends Selectable {
  readonly title?: string;
  readonly widgetType?: string;
}

export interface ImportSetting extends Selectable {
  readonly key?: WidgetId;
  readonly name?: string;
  readonly value?: string;
}

export interface SettingGroup {
  readonly group?: string;
  readonly settings?: readonly ImportSetting[];
}

export interface ImportFilter {
  readonly name?: string;
  readonly members?: readonly { readonly name?: string }[];
  /** The filter excludes the listed members, and all others pass. */
  readonly isExclude?: boolean;
  readonly collectionName?: string;
  readonly collection?: { readonly name?: string };
  /** The dimension. It is shown if the filter has no name. */
  readonly keyDimText?: string;
  /** The members as text, if they are not listed. */
  readonly displayText?: string;
}

const readWidgets = readList(
  readLooseObject<ImportWidget>({
    selected: readBoolean,
    title: readTextOrNumber,
    widgetType: readText,
  }),
);
const readSetting = readLooseObject<ImportSetting>({
  selected: readBoolean,
  key: readId,
  name: readTextOrNumber,
  value: readTextOrNumber,
});
const readGroups = readList(
  readLooseObject<SettingGroup>({ group: readTextOrNumber, settings: readList(readSetting) }),
);
/** Reads the fields that the dialog shows. The import request contains the original object. */
export const readImportFilter = readObject<ImportFilter>({
  name: readTextOrNumber,
  collectionName: readTextOrNumber,
  collection: readObject<{ name?: string }>({ name: readTextOrNumber }),
  keyDimText: readText,
  displayText: readText,
  isExclude: readBoolean,
  members: readList(readObject<{ name?: string }>({ name: readTextOrNumber })),
});

const NOT_FOUND = 404;

const isSelected = ({ selected }: Selectable) => selected === true;
const withSelected =
  (selected: boolean) =>
  <Given extends Selectable>(part: Given): Given => ({ ...part, selected });
const toggleSelected = <Given extends Selectable>(parts: readonly Given[], toggled: Given) =>
  parts.map((part) => (part === toggled ? withSelected(!isSelected(part))(part) : part));

/** Returns false if there are no parts. */
export function areAllSelected(parts: readonly Selectable[] = []): boolean {
  return parts.length > 0 && parts.every(isSelected);
}

/** The parts of another dashboard, and which of them the user wants to import into the open one. */
export class ImportState {
  /** The dashboard from which the user imports. */
  dashboardId: WidgetId;
  widgets: readonly ImportWidget[] = [];
  groupedSettings: readonly SettingGroup[] = [];
  filterItems: readonly Selectable[] = [];
  isImporting = false;
  readonly #handledPromises = new WeakSet<Promise<unknown>>();
  readonly #exchange = new DialogExchange((signal) => this.#loadDashboardContent(signal));

  constructor(dashboardId: WidgetId) {
    this.dashboardId = dashboardId;
    observeFields(this);
  }

  get isLoading(): boolean {
    return this.#exchange.isReading;
  }

  /** The reason why the lists could not be loaded. */
  get errorText(): string | undefined {
    return this.isLoading ? undefined : this.#exchange.message;
  }

  /** Switches to another dashboard to import from. The previous selection is dropped. */
  async changeSourceDashboard(dashboardId: WidgetId): Promise<void> {
    this.dashboardId = dashboardId;
    await this.reloadDashboardContent();
  }

  reloadDashboardContent(): Promise<unknown> {
    return this.#exchange.reload();
  }

  async #loadDashboardContent(signal: AbortSignal): Promise<void> {
    this.#setDashboardContent({});
    const address = buildServerAddress("api", "importfromdashboard", "details", this.dashboardId);
    const details = await request(address, { signal }).catch((failure) => {
      throw explainMissingDashboard(failure);
    });
    signal.throwIfAborted();
    this.#setDashboardContent(toObject(details));
  }

  /**
   * Starts the import when the page resolves the promise. If the page rejects it, the import is cancelled.
   */
  importWhenResolved(promise: Promise<unknown>): void {
    if (this.#handledPromises.has(promise)) return;
    this.#handledPromises.add(promise);
    const sid = getSid();
    promise.then(
      () => this.importSelected(sid),
      () => {
        reportError(new Error("The import from dashboard request failed"));
        reportImportFinished();
      },
    );
  }

  /** Imports the selected parts into the dashboard that was open when the user started to select them. */
  async importSelected(sid = getSid()): Promise<void> {
    // One click must not start several imports. Some pages pass a new promise in each render, or the same one
    // to two instances of this class.
    if (this.#exchange.isClosed || this.isImporting) return;
    if (this.isLoading || this.errorText) return this.#reportNothingSelected();
    const { widgets, groupedSettings, filterItems } = this;
    const selection = {
      widgetIdsToImport: widgets.filter(isSelected).map(({ id }) => id),
      settingsToImport: groupedSettings
        .flatMap(({ settings = [] }) => settings.filter(isSelected))
        .map(({ key }) => key),
      filterItems: filterItems.filter(isSelected),
    };
    if (Object.values(selection).every(({ length }) => length === 0)) return reportImportFinished();
    const body = {
      ...selection,
      sourceDashboardId: this.dashboardId,
      destinationDashboardSID: sid,
    };
    this.isImporting = true;
    try {
      const pendingAnswer = request(buildServerAddress("api", "importfromdashboard"), {
        method: "POST",
        body,
      });
      const answer = await answerIfDashboardOpen(pendingAnswer, sid);
      this.setAllSelected(false);
      if (!this.#exchange.isClosed) reportImportFinished();
      if (answer !== undefined) firePageEvent("processDashboardContext", toObject(answer));
    } catch (error) {
      const failure = explainLostAnswer(error);
      if (this.#exchange.isClosed) return reportFailure(failure);
      firePageEvent("error", {
        msg: getMessageOrRedirect(explainMissingDashboard(failure)) ?? "",
      });
      reportImportFinished();
    } finally {
      this.isImporting = false;
    }
  }

  /** Call when the window has been closed. A running import continues, and the page shows its result. */
  close(): void {
    this.#exchange.close();
  }

  /**
   * Tells the user to select something first. This waits until the lists have loaded, because nothing can be
   * selected before.
   */
  async #reportNothingSelected(): Promise<void> {
    while (this.isLoading) await this.#exchange.load();
    if (this.#exchange.isClosed) return;
    firePageEvent("error", { msg: this.errorText ?? getResourceText("CHOOSE_WHAT_TO_IMPORT") });
    reportImportFinished();
  }

  toggleWidget(widget: ImportWidget): void {
    this.widgets = toggleSelected(this.widgets, widget);
  }

  toggleAllWidgets(): void {
    this.widgets = this.widgets.map(withSelected(!areAllSelected(this.widgets)));
  }

  toggleFilterItem(item: Selectable): void {
    this.filterItems = toggleSelected(this.filterItems, item);
  }

  toggleAllFilterItems(): void {
    this.filterItems = this.filterItems.map(withSelected(!areAllSelected(this.filterItems)));
  }

  toggleSetting(group: SettingGroup, setting: ImportSetting): void {
    this.#changeSettings(group, (settings) => toggleSelected(settings, setting));
  }

  toggleSettingGroup(group: SettingGroup): void {
    const isOn = !areAllSelected(group.settings);
    this.#changeSettings(group, (settings) => settings.map(withSelected(isOn)));
  }

  setAllSelected(areSelected: boolean): void {
    this.widgets = this.widgets.map(withSelected(areSelected));
    this.filterItems = this.filterItems.map(withSelected(areSelected));
    for (const group of this.groupedSettings) {
      this.#changeSettings(group, (settings) => settings.map(withSelected(areSelected)));
    }
  }

  get isEverythingSelected(): boolean {
    const { widgets, filterItems, groupedSettings } = this;
    const settings = groupedSettings.flatMap((group) => group.settings ?? []);
    return areAllSelected([...widgets, ...filterItems, ...settings]);
  }

  #changeSettings(
    changed: SettingGroup,
    change: (settings: readonly ImportSetting[]) => readonly ImportSetting[],
  ): void {
    this.groupedSettings = this.groupedSettings.map((group) =>
      group === changed ? { ...group, settings: change(group.settings ?? []) } : group,
    );
  }

  #setDashboardContent({
    widgets,
    groupedSettings,
    filterItems,
  }: Readonly<Record<string, unknown>>): void {
    this.widgets = readWidgets(widgets) ?? [];
    const groups = readGroups(groupedSettings) ?? [];
    this.groupedSettings = groups.filter(({ settings = [] }) => settings.length > 0);
    this.filterItems = toObjects(filterItems);
  }
}

/** Call after each import, even a failed one, because the page's window waits for this event. */
function reportImportFinished(): void {
  firePageEvent("importdashboardfinished");
}

/**
 * If there was no answer, the server may have finished the import. The message then warns the user that
 * another attempt could import the same widgets twice.
 */
function explainLostAnswer(failure: unknown): unknown {
  if (!isTemporaryFailure(failure)) return failure;
  const { isOutdated }: RequestFailure = Object(failure);
  return { message: getResourceText("IMPORT_UNCERTAIN"), isOutdated };
}

function explainMissingDashboard(failure: unknown): unknown {
  const { response }: RequestFailure = Object(failure);
  if (response?.status !== NOT_FOUND) return failure;
  return { message: getResourceText("KMAN_DASHBOARD_NOT_FOUND") };
}
