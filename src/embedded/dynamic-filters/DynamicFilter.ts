import { isObject, type JsonObject, toList, toObject } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { readText } from "../../shared/core/readers.ts";
import type { Option } from "../controls/choices/Select.tsx";
import { firePageEvent } from "../host/events.ts";
import { isSameId } from "../host/HostApi.ts";
import { answerIfDashboardOpen, getSid } from "../host/page.ts";
import {
  addressOf,
  parseAnswer,
  type RequestFailure,
  request,
  throwRefusal,
} from "../host/request.ts";
import { updateWidget } from "../host/widgets.ts";
import { getResourceText } from "../text/pageTexts.ts";
import { Exchange } from "../window/Exchange.ts";
import { Formula, findRuleError, makeRule, type Rule } from "./criteria/Formula.ts";
import type { MeasureFigure } from "./criteria/forms.ts";
import type { DateSetup, Equivalent, FilterHost, SaveFilter } from "./FilterHost.ts";
import { type FilterKey, findCube, findEquivalent, readFilterKey } from "./givenChoices.ts";
import { IncludedFilters } from "./IncludedFilters.ts";
import { makeFilterUpdateProxy } from "./makeFilterUpdateProxy.ts";
import { listMeasuresOfKey, type Measure, type MeasureGroup, readMeasures } from "./measures.ts";

/** The id distinguishes rules with the same content. */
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
  readonly exchange = new Exchange((signal) => this.#loadKeysAndMeasures(signal));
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
  equiv: Equivalent | undefined;
  periods: string;
  dateSetup: DateSetup | undefined;
  hasOwnDates: boolean;
  /** The kinds of active filters that the rules take into account, such as "workspace". */
  appliedFilters: readonly string[];
  readonly included: IncludedFilters;
  isAdvancedShown = false;
  #rowCount = 0;

  constructor(host: FilterHost) {
    const stored = toObject(host.existingDynamicFilter);
    this.host = host;
    this.#stored = stored;
    this.#formula = new Formula(stored.criteria);
    this.isAnd = this.#formula.isAnd;
    this.storedKey = readFilterKey(stored.keyDimension ?? stored.accumulateBy);
    this.key = this.storedKey;
    this.cube = findCube(host);
    this.equiv = findEquivalent(host);
    this.periods = String(stored.periods ?? stored.timePeriodCriteria ?? "allTotal");
    this.dateSetup = isObject(stored.dynamicFilterDateSetup)
      ? stored.dynamicFilterDateSetup
      : undefined;
    this.hasOwnDates = this.dateSetup !== undefined;
    this.appliedFilters = toList<unknown>(stored.dynamicallyAppliedFilters).map(String);
    this.included = new IncludedFilters(stored.filterItems);
    observeFields(this);
    this.#formula.rules.forEach(this.#addRow);
  }

  /** Whether the filter has been saved before. If not, its id may be an empty text. */
  get isStored(): boolean {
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
    return this.exchange.isReady && this.#lacksStoredKey;
  }

  get #lacksStoredKey(): boolean {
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

  setAnd(isAnd: boolean): void {
    this.isAnd = isAnd;
  }

  /** The new rule tests the first available measure. */
  addRule(): void {
    const [group = this.measures[0]] = this.availableMeasures;
    const [measure] = group?.options ?? [];
    if (measure) this.#addRow(makeRule(measure.value, measure.label));
  }

  deleteRule({ id }: RuleRow): void {
    this.rows = this.rows.filter((row) => row.id !== id);
  }

  changeRule({ id }: RuleRow, change: (rule: Rule) => Rule): void {
    const changeIt = ({ rule }: RuleRow) => {
      const { tested, ...others } = change(rule);
      return {
        id,
        rule: { ...others, tested: { ...tested, label: this.findMeasure(tested).label } },
      };
    };
    this.rows = this.rows.map((row) => (row.id === id ? changeIt(row) : row));
  }

  setKey(key: FilterKey): void {
    this.key = key;
  }

  setCube(cube: Option<unknown>): void {
    this.cube = cube;
    void this.exchange.reload();
  }

  setEquiv(equiv: Equivalent): void {
    this.equiv = equiv;
  }

  setPeriods(periods: string): void {
    this.periods = periods;
  }

  setAppliedFilters(kinds: readonly string[]): void {
    this.appliedFilters = kinds;
  }

  /**
   * If true, opens the host page's dialog for dates. The filter only has its own dates after the user has
   * chosen them there.
   */
  setOwnDates(hasOwnDates: boolean): void {
    if (hasOwnDates) this.editDate();
    else if (this.hasOwnDates) {
      this.hasOwnDates = false;
      void this.exchange.reload();
    }
  }

  editDate(): void {
    this.host.editDate?.([{ ...this.dateSetup }], this.#proxy);
  }

  openFilters(): void {
    const { items, syncWith } = this.included;
    syncWith(this.host.openFilters?.([...items], this.#proxy, this.cube.value));
  }

  toggleAdvanced(): void {
    this.isAdvancedShown = !this.isAdvancedShown;
    this.host.onAdvancedOptionsVisibilityStateChanged?.(this.isAdvancedShown);
  }

  async apply(click?: Pick<Event, "timeStamp">): Promise<void> {
    let answer: JsonObject = {};
    const apply = async () => {
      const body = this.#buildRequest();
      const asked = sendRequest(addressOf("api", "filters", "apply"), { method: "POST", body });
      answer = toObject(await answerIfDashboardOpen(asked, this.#sid));
      if (answer.message) throwRefusal(String(answer.message));
    };
    const isApplied = await this.exchange.runAndClose(
      () => this.exchange.save(apply),
      () => this.host.closeView(),
      click,
    );
    if (!isApplied) return;
    const { responseWithFilters: shown } = answer;
    if (!isObject(shown)) return;
    if (shown.widgets || shown.filterList) {
      firePageEvent("processDashboardContext", shown);
    } else updateWidget(shown);
  }

  /** Lets the host page ask the user for a name. The page then calls back to save the filter. */
  async save(): Promise<void> {
    if (this.exchange.isLoading) return;
    this.exchange.markOpen();
    if (this.rows.length > 0) {
      const { draft } = this;
      // The user may change the filter while the page asks for a name. Only the present state is saved.
      this.host.onSaveDynamicFilterButtonClick?.(this.#buildRequest(), (...named) =>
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
    // This waits if the user has selected another cube, and its keys are still loading.
    const isSaved = await this.exchange.saveWhenReady(async () => {
      const onResponse = (given: Response) => {
        response = given;
      };
      const address = addressOf("api", "filters", "save");
      answer = await sendRequest(address, { method: "POST", body, onResponse });
    });
    if (isSaved) this.exchange.work.markSaved(draft);
    // The page gets each answer with a success status, even if it only says why nothing was saved.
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
      sendRequest(addressOf("api", "querycontext", "availablekeys"), {
        method: "POST",
        body,
        signal,
      }),
      sendRequest(`${addressOf("api", "querycontext", "measures")}?${query}`, { signal }),
    ]);
    signal.throwIfAborted();
    // If there is such a message, the keys in the answer are not valid.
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
    if (this.#lacksStoredKey && !this.isAdvancedShown) this.toggleAdvanced();
    if (keys.length > 0) this.included.restrictToKeys(keys.map(({ keyId }) => keyId));
  }

  #findKey({ keyId }: FilterKey): FilterKey | undefined {
    return this.keys.find((key) => isSameId(key.keyId, keyId));
  }

  readonly #addRow = (rule: Rule): void => {
    this.#rowCount += 1;
    this.rows = [...this.rows, { id: this.#rowCount, rule }];
  };

  get #ownDates(): DateSetup | undefined {
    return this.hasOwnDates ? this.dateSetup : undefined;
  }

  readonly #proxy = makeFilterUpdateProxy({
    setDynamicDateSetup: (dateSetup) => {
      this.dateSetup = dateSetup ?? undefined;
      this.hasOwnDates = this.dateSetup !== undefined;
      void this.exchange.reload();
    },
    setFilters: (items) => this.included.merge(items),
  });

  #buildRequest(): object {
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
      criteria: this.#formula.write(this.isAnd, rules),
      equivName: this.equiv?.value,
      timePeriodCriteria: this.periods,
      linkedFilters: null,
      dynamicFilterDateSetup: this.#ownDates,
      isDynamicDates: this.#ownDates === undefined,
      dynamicallyAppliedFilters: this.appliedFilters,
      isServerDynamic: true,
      isDynamic: true,
      filterId: filterId || null,
      categoryId: this.#stored.categoryId ?? 0,
      cubeId: this.cube.value,
      parentFolderId: parentFolderId ?? null,
      parentFolderName: parentFolderName ?? null,
      dateSetupId: this.#stored.dateSetupId ?? this.host.dateSetupId,
      filterItems: this.included.items.map(({ group: _, ...item }) => item),
    };
  }
}

/** Like `request`, but with another message for the user if the server gives no reason. */
async function sendRequest(...question: Parameters<typeof request>): Promise<unknown> {
  try {
    return await request(...question);
  } catch (failure) {
    const { response }: RequestFailure = Object(failure);
    throw response ? { response, message: getResourceText("UNKNOWN_ERROR") } : failure;
  }
}
