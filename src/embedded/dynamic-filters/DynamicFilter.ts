import { isObject, type JsonObject, toList, toObject } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { readText } from "../../shared/core/readers.ts";
import type { Option } from "../controls/choices/Select.tsx";
import { firePageEvent } from "../host/events.ts";
import { isSameId } from "../host/HostApi.ts";
import { answerIfDashboardOpen, getSid } from "../host/page.ts";
import {
  buildServerAddress,
  parseAnswer,
  type RequestFailure,
  request,
  throwRefusal,
} from "../host/request.ts";
import { applyDataHandlerAnswer } from "../host/widgets.ts";
import { getResourceText } from "../text/pageTexts.ts";
import { DialogExchange } from "../window/DialogExchange.ts";
import { createFilterUpdateProxy } from "./createFilterUpdateProxy.ts";
import type { MeasureFigure } from "./criteria/codecs.ts";
import { createDefaultRule, Formula, findRuleError, type Rule } from "./criteria/Formula.ts";
import type { DateSetup, FilterHost, PriceBasis, SaveFilter } from "./FilterHost.ts";
import { IncludedFilters } from "./IncludedFilters.ts";
import {
  type FilterKey,
  findInitialCube,
  findInitialPriceBasis,
  readFilterKey,
} from "./initialChoices.ts";
import { listMeasuresOfKey, type Measure, type MeasureGroup, readMeasures } from "./measures.ts";

/** A rule with an id, because two rules may have the same content. */
export interface RuleRow {
  readonly id: number;
  readonly rule: Rule;
}

/**
 * A filter that selects members by rules about their figures. Each time it is applied, the server finds the
 * matching members again.
 */
export class DynamicFilter {
  host: FilterHost;
  readonly exchange = new DialogExchange((signal) => this.#loadKeysAndMeasures(signal));
  /** The handle of the dashboard in which the dialog was opened. */
  readonly #sid = getSid();
  readonly #stored: JsonObject;
  readonly #formula: Formula;
  /** The key of the stored filter, which the user can't change. */
  readonly storedKey: FilterKey | undefined;
  keys: readonly FilterKey[] = [];
  key: FilterKey | undefined;
  measures: readonly MeasureGroup[] = [];
  isAnd: boolean;
  rows: readonly RuleRow[] = [];
  cube: Option<unknown>;
  priceBasis: PriceBasis | undefined;
  periods: string;
  dateSetup: DateSetup | undefined;
  hasOwnDates: boolean;
  /** The kinds of active filters that the rules take into account, such as "workspace". */
  appliedFilterKinds: readonly string[];
  readonly includedFilters: IncludedFilters;
  areAdvancedOptionsShown = false;
  #lastRowId = 0;

  constructor(host: FilterHost) {
    const stored = toObject(host.existingDynamicFilter);
    this.host = host;
    this.#stored = stored;
    this.#formula = new Formula(stored.criteria);
    this.isAnd = this.#formula.isAnd;
    this.storedKey = readFilterKey(stored.keyDimension ?? stored.accumulateBy);
    this.key = this.storedKey;
    this.cube = findInitialCube(host);
    this.priceBasis = findInitialPriceBasis(host);
    this.periods = String(stored.periods ?? stored.timePeriodCriteria ?? "allTotal");
    this.dateSetup = isObject(stored.dynamicFilterDateSetup)
      ? stored.dynamicFilterDateSetup
      : undefined;
    this.hasOwnDates = this.dateSetup !== undefined;
    this.appliedFilterKinds = toList<unknown>(stored.dynamicallyAppliedFilters).map(String);
    this.includedFilters = new IncludedFilters(stored.filterItems);
    observeFields(this);
    this.#formula.rules.forEach(this.#addRow);
  }

  /** Whether the filter has been saved before. If not, its id may be an empty text. */
  get wasSaved(): boolean {
    return Boolean(this.#stored.filterId);
  }

  /** Empty for a new filter. */
  get name(): string {
    return readText(this.#stored.dynamicFilterName) ?? "";
  }

  /** Everything that the user can enter. */
  get draft(): object {
    return this.#buildStoredFilter();
  }

  get availableMeasures(): readonly MeasureGroup[] {
    return listMeasuresOfKey(this.measures, this.key?.keyId);
  }

  /** Whether the selected cube lacks the key of the stored filter. */
  get isCubeInvalid(): boolean {
    return this.exchange.isReady && this.#isStoredKeyUnavailable;
  }

  get #isStoredKeyUnavailable(): boolean {
    return this.storedKey !== undefined && !this.#findKey(this.storedKey);
  }

  get canSave(): boolean {
    const isValid = ({ rule }: RuleRow) => !findRuleError(rule) && !this.isMeasureUnavailable(rule);
    return this.exchange.isReady && !this.isCubeInvalid && this.rows.every(isValid);
  }

  /** Whether the members of the selected key lack the measure that the rule tests. */
  isMeasureUnavailable({ tested }: Rule): boolean {
    const isTested = ({ value }: Option) => value === tested.id;
    return (
      this.exchange.isReady && !this.availableMeasures.some(({ options }) => options.some(isTested))
    );
  }

  /** Returns a measure with its current name. In a stored rule, the name may be outdated or missing. */
  findMeasure({ id, label }: MeasureFigure): Measure {
    const all = this.measures.flatMap(({ options }) => options);
    return all.find(({ value }) => value === id) ?? { value: id, label, availableIn: [] };
  }

  setAllRulesRequired(areAllRequired: boolean): void {
    this.isAnd = areAllRequired;
  }

  /** The new rule tests the first available measure. */
  addRule(): void {
    const [group = this.measures[0]] = this.availableMeasures;
    const [measure] = group?.options ?? [];
    if (measure) this.#addRow(createDefaultRule(measure.value, measure.label));
  }

  deleteRule({ id }: RuleRow): void {
    this.rows = this.rows.filter((row) => row.id !== id);
  }

  changeRule({ id }: RuleRow, change: (rule: Rule) => Rule): void {
    const changeRow = ({ rule }: RuleRow) => {
      const { tested, ...others } = change(rule);
      return {
        id,
        rule: { ...others, tested: { ...tested, label: this.findMeasure(tested).label } },
      };
    };
    this.rows = this.rows.map((row) => (row.id === id ? changeRow(row) : row));
  }

  setKey(key: FilterKey): void {
    this.key = key;
  }

  setCube(cube: Option<unknown>): void {
    this.cube = cube;
    void this.exchange.reload();
  }

  setPriceBasis(priceBasis: PriceBasis): void {
    this.priceBasis = priceBasis;
  }

  setPeriods(periods: string): void {
    this.periods = periods;
  }

  setAppliedFilterKinds(kinds: readonly string[]): void {
    this.appliedFilterKinds = kinds;
  }

  /**
   * If `hasOwnDates` is true, opens the host page's dialog for dates. The filter only gets its own dates when
   * the user has selected them there.
   */
  addOrRemoveOwnDates(hasOwnDates: boolean): void {
    if (hasOwnDates) this.openDateDialog();
    else if (this.hasOwnDates) {
      this.hasOwnDates = false;
      void this.exchange.reload();
    }
  }

  openDateDialog(): void {
    this.host.editDate?.([{ ...this.dateSetup }], this.#updateProxy);
  }

  openFiltersDialog(): void {
    const { items, keepInSyncWith } = this.includedFilters;
    keepInSyncWith(this.host.openFilters?.([...items], this.#updateProxy, this.cube.value));
  }

  toggleAdvancedOptions(): void {
    this.areAdvancedOptionsShown = !this.areAdvancedOptionsShown;
    this.host.onAdvancedOptionsVisibilityStateChanged?.(this.areAdvancedOptionsShown);
  }

  async applyAndClose(click?: Pick<Event, "timeStamp">): Promise<void> {
    let answer: JsonObject = {};
    const apply = async () => {
      const body = this.#buildRequestBody();
      const pendingAnswer = requestWithFallbackMessage(
        buildServerAddress("api", "filters", "apply"),
        {
          method: "POST",
          body,
        },
      );
      answer = toObject(await answerIfDashboardOpen(pendingAnswer, this.#sid));
      if (answer.message) throwRefusal(String(answer.message));
    };
    const isApplied = await this.exchange.saveAndClose(
      () => this.exchange.save(apply),
      () => this.host.closeView(),
      click,
    );
    if (!isApplied) return;
    const { responseWithFilters: dashboardAnswer } = answer;
    if (!isObject(dashboardAnswer)) return;
    if (dashboardAnswer.widgets || dashboardAnswer.filterList) {
      firePageEvent("processDashboardContext", dashboardAnswer);
    } else applyDataHandlerAnswer(dashboardAnswer);
  }

  /** Lets the host page ask the user for a name. The page then calls `#saveFilter`. */
  async askNameAndSave(): Promise<void> {
    if (this.exchange.isLoading) return;
    this.exchange.reopen();
    if (this.rows.length > 0) {
      const { draft } = this;
      // While the page asks for a name, the user may change the filter. These changes are not saved.
      this.host.onSaveDynamicFilterButtonClick?.(this.#buildRequestBody(), (...named) =>
        this.#saveFilter(draft, ...named),
      );
    } else await this.exchange.save(async () => throwRefusal(getResourceText("NO_VALID_CRITERIA")));
  }

  async #saveFilter(
    draft: object,
    ...[body, onDone]: Parameters<SaveFilter>
  ): Promise<Awaited<ReturnType<SaveFilter>>> {
    let response: Response | undefined;
    let answer: unknown;
    // If the user has selected another cube, this waits until its keys have loaded.
    const isSaved = await this.exchange.saveWhenReady(async () => {
      const onResponse = (received: Response) => {
        response = received;
      };
      const address = buildServerAddress("api", "filters", "save");
      answer = await requestWithFallbackMessage(address, { method: "POST", body, onResponse });
    });
    if (isSaved) this.exchange.unsavedInput.markSaved(draft);
    // If the server refuses with a success status, the page still gets the answer, because it contains the
    // reason.
    const isAnswered = isSaved || response?.ok === true;
    if (!isSaved && response?.ok) answer = parseAnswer(await response.clone().text());
    onDone?.(isAnswered, response, answer);
    return isAnswered && answer;
  }

  /** Loads the keys and the measures of the cube. They are applied together when both have arrived. */
  async #loadKeysAndMeasures(signal: AbortSignal): Promise<void> {
    const { dashboardId, widgetId } = this.host;
    const cubeId = this.cube.value;
    const query = new URLSearchParams({
      SID: this.#sid ?? "",
      cubeId: String(cubeId),
      widgetId: String(widgetId ?? null),
      specificDateSetup: JSON.stringify(this.#ownDates ?? null),
    });
    const body = { dashboardSID: this.#sid, widgetId, dashboardId, cubeId };
    const [keys, measures] = await Promise.all([
      requestWithFallbackMessage(buildServerAddress("api", "querycontext", "availablekeys"), {
        method: "POST",
        body,
        signal,
      }),
      requestWithFallbackMessage(
        `${buildServerAddress("api", "querycontext", "measures")}?${query}`,
        { signal },
      ),
    ]);
    signal.throwIfAborted();
    // If the answer contains an error message, its keys are not valid.
    const reason = readText(toObject(keys).errorMessage);
    if (reason) throwRefusal(reason);
    const named = toList<FilterKey>(keys)
      .filter(isObject)
      .map((key) => ({ ...key, label: String(key.label ?? key.value ?? key.keyId) }));
    this.#setKeysAndMeasures(named, readMeasures(measures) ?? []);
  }

  #setKeysAndMeasures(keys: readonly FilterKey[], measures: readonly MeasureGroup[]): void {
    this.keys = keys;
    this.measures = measures;
    this.key = (this.key && this.#findKey(this.key)) ?? this.storedKey ?? keys[0];
    if (this.rows.length === 0) this.addRule();
    // Open the advanced options, because they show why the filter can't be saved.
    if (this.#isStoredKeyUnavailable && !this.areAdvancedOptionsShown) this.toggleAdvancedOptions();
    if (keys.length > 0) this.includedFilters.showOnlyForKeys(keys.map(({ keyId }) => keyId));
  }

  #findKey({ keyId }: FilterKey): FilterKey | undefined {
    return this.keys.find((key) => isSameId(key.keyId, keyId));
  }

  readonly #addRow = (rule: Rule): void => {
    this.#lastRowId += 1;
    this.rows = [...this.rows, { id: this.#lastRowId, rule }];
  };

  get #ownDates(): DateSetup | undefined {
    return this.hasOwnDates ? this.dateSetup : undefined;
  }

  readonly #updateProxy = createFilterUpdateProxy({
    setDynamicDateSetup: (dateSetup) => {
      this.dateSetup = dateSetup ?? undefined;
      this.hasOwnDates = this.dateSetup !== undefined;
      void this.exchange.reload();
    },
    setFilters: (items) => this.includedFilters.applyChanges(items),
  });

  #buildRequestBody(): object {
    if (this.rows.length === 0) throwRefusal(getResourceText("NO_VALID_CRITERIA"));
    const { widgetId, autoApply } = this.host;
    return {
      dynamicFilterData: this.#buildStoredFilter(),
      sid: this.#sid,
      ...(widgetId != null && { widgetId }),
      ...(autoApply === true && { autoApply }),
    };
  }

  /** Returns the filter in the server's format. */
  #buildStoredFilter(): object {
    const { filterId, dynamicFilterName, parentFolderId, parentFolderName } = this.#stored;
    const rules = this.rows.map(({ rule }) => rule);
    return {
      accumulateBy: this.key,
      dynamicFilterName: dynamicFilterName ?? null,
      criteria: this.#formula.toStoredFormula(this.isAnd, rules),
      equivName: this.priceBasis?.value,
      timePeriodCriteria: this.periods,
      linkedFilters: null,
      dynamicFilterDateSetup: this.#ownDates,
      isDynamicDates: this.#ownDates === undefined,
      dynamicallyAppliedFilters: this.appliedFilterKinds,
      isServerDynamic: true,
      isDynamic: true,
      filterId: filterId || null,
      categoryId: this.#stored.categoryId ?? 0,
      cubeId: this.cube.value,
      parentFolderId: parentFolderId ?? null,
      parentFolderName: parentFolderName ?? null,
      dateSetupId: this.#stored.dateSetupId ?? this.host.dateSetupId,
      filterItems: this.includedFilters.items.map(({ group: _, ...item }) => item),
    };
  }
}

/** Like `request`, but with another message for the user if the server gives no reason. */
async function requestWithFallbackMessage(
  ...parameters: Parameters<typeof request>
): Promise<unknown> {
  try {
    return await request(...parameters);
  } catch (failure) {
    const { response }: RequestFailure = Object(failure);
    throw response ? { response, message: getResourceText("UNKNOWN_ERROR") } : failure;
  }
}
