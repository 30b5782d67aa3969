import { isObject, type JsonObject, toList, toObject } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { readText } from "../../shared/core/readers.ts";
import type { Option } from "../controls/choices/Select.tsx";
import { tellPage } from "../host/events.ts";
import { isSameId } from "../host/HostApi.ts";
import { forOpenDashboard, getSid } from "../host/page.ts";
import { addressOf, type RequestFailure, readAnswer, refuse, request } from "../host/request.ts";
import { updateWidget } from "../host/widgets.ts";
import { getResourceText } from "../text/pageTexts.ts";
import { Exchange } from "../window/Exchange.ts";
import { Formula, findRuleMistake, makeRule, type Rule } from "./criteria/Formula.ts";
import type { Figure } from "./criteria/forms.ts";
import type { DateSetup, Equivalent, FilterHost, SaveFilter } from "./FilterHost.ts";
import { type FilterKey, findCube, findEquivalent, readKey } from "./givenChoices.ts";
import { IncludedFilters } from "./IncludedFilters.ts";
import { makeFilterProxy } from "./makeFilterProxy.ts";
import { listAvailable, type Measure, type MeasureGroup, readMeasures } from "./measures.ts";

/** A rule in its place. Two may be alike. */
export interface RuleRow {
  readonly id: number;
  readonly rule: Rule;
}

/** The members of a key whose figures fulfil some rules. The server finds them, whenever it is asked. */
export class DynamicFilter {
  host: FilterHost;
  readonly exchange = new Exchange((signal) => this.#read(signal));
  /** The dashboard in which it was begun. */
  readonly #sid = getSid();
  readonly #stored: JsonObject;
  readonly #formula: Formula;
  /** That of a stored filter, which stays. */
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
  /** The kinds of filters in force that count as well. */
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
    this.storedKey = readKey(stored.keyDimension ?? stored.accumulateBy);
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
    this.#formula.rules.forEach(this.#add);
  }

  /** It is kept at the server, and changed there. One that was never saved may have an empty id. */
  get isStored(): boolean {
    return Boolean(this.#stored.filterId);
  }

  /** Nothing for one that is new. */
  get name(): string {
    return readText(this.#stored.dynamicFilterName) ?? "";
  }

  /** All that was entered. */
  get draft(): object {
    return this.#writeRecord();
  }

  get availableMeasures(): readonly MeasureGroup[] {
    return listAvailable(this.measures, this.key?.keyId);
  }

  /** The cube has no figures of the stored key. */
  get isCubeUnfit(): boolean {
    return this.exchange.isReady && this.#lacksStoredKey;
  }

  get #lacksStoredKey(): boolean {
    return this.storedKey !== undefined && !this.#findKey(this.storedKey);
  }

  get canSave(): boolean {
    const isValid = ({ rule }: RuleRow) => !findRuleMistake(rule) && !this.isUnavailable(rule);
    return this.exchange.isReady && !this.isCubeUnfit && this.rows.every(isValid);
  }

  /** Members of the chosen key have no such figure. */
  isUnavailable({ tested }: Rule): boolean {
    const isTested = ({ value }: Option) => value === tested.id;
    return (
      this.exchange.isReady && !this.availableMeasures.some(({ options }) => options.some(isTested))
    );
  }

  /** Under its present name. Those that are stored may have an old one, or none. */
  findMeasure({ id, label }: Figure): Measure {
    const all = this.measures.flatMap(({ options }) => options);
    return all.find(({ value }) => value === id) ?? { value: id, label, availableIn: [] };
  }

  setAnd(isAnd: boolean): void {
    this.isAnd = isAnd;
  }

  /** On the first measure that the key has. */
  addRule(): void {
    const [group = this.measures[0]] = this.availableMeasures;
    const [measure] = group?.options ?? [];
    if (measure) this.#add(makeRule(measure.value, measure.label));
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

  /** Own dates count as soon as the page's dialog has set some. */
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
    const { items, showIn } = this.included;
    showIn(this.host.openFilters?.([...items], this.#proxy, this.cube.value));
  }

  toggleAdvanced(): void {
    this.isAdvancedShown = !this.isAdvancedShown;
    this.host.onAdvancedOptionsVisibilityStateChanged?.(this.isAdvancedShown);
  }

  async apply(click?: Pick<Event, "timeStamp">): Promise<void> {
    let answer: JsonObject = {};
    const apply = async () => {
      const body = this.#writeRequest();
      const asked = ask(addressOf("api", "filters", "apply"), { method: "POST", body });
      answer = toObject(await forOpenDashboard(asked, this.#sid));
      if (answer.message) refuse(String(answer.message));
    };
    const isApplied = await this.exchange.finish(
      () => this.exchange.save(apply),
      () => this.host.closeView(),
      click,
    );
    if (!isApplied) return;
    const { responseWithFilters: shown } = answer;
    if (!isObject(shown)) return;
    if (shown.widgets || shown.filterList) {
      tellPage("processDashboardContext", shown);
    } else updateWidget(shown);
  }

  /** The page asks for a name, and calls back. */
  async save(): Promise<void> {
    if (this.exchange.isLoading) return;
    this.exchange.stay();
    if (this.rows.length > 0) {
      const { draft } = this;
      // The user may go on while the page asks for a name: what was written then is saved, and no more.
      this.host.onSaveDynamicFilterButtonClick?.(this.#writeRequest(), (...named) =>
        this.#saveFilter(draft, ...named),
      );
    } else await this.exchange.save(async () => refuse(getResourceText("NO_VALID_CRITERIA")));
  }

  async #saveFilter(
    draft: object,
    ...[body, onDone]: Parameters<SaveFilter>
  ): Promise<Awaited<ReturnType<SaveFilter>>> {
    let response: Response | undefined;
    let answer: unknown;
    // The user may have chosen another cube, of which the keys are being read.
    const isSaved = await this.exchange.saveInTurn(async () => {
      const onResponse = (given: Response) => {
        response = given;
      };
      const address = addressOf("api", "filters", "save");
      answer = await ask(address, { method: "POST", body, onResponse });
    });
    if (isSaved) this.exchange.work.keep(draft);
    // The page hears all that comes as a success, also where it only says why nothing was saved.
    const isAnswered = isSaved || response?.ok === true;
    if (!isSaved && response?.ok) answer = readAnswer(await response.clone().text());
    onDone?.(isAnswered, response, answer);
    return isAnswered && answer;
  }

  /** Both answers count together, whichever comes first. */
  async #read(signal: AbortSignal): Promise<void> {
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
      ask(addressOf("api", "querycontext", "availablekeys"), { method: "POST", body, signal }),
      ask(`${addressOf("api", "querycontext", "measures")}?${query}`, { signal }),
    ]);
    signal.throwIfAborted();
    // Whatever else comes with it, there are no keys then.
    const reason = readText(toObject(keys).errorMessage);
    if (reason) refuse(reason);
    const named = toList<FilterKey>(keys)
      .filter(isObject)
      .map((key) => ({ ...key, label: String(key.label ?? key.value ?? key.keyId) }));
    this.#take(named, readMeasures(measures) ?? []);
  }

  #take(keys: readonly FilterKey[], measures: readonly MeasureGroup[]): void {
    this.keys = keys;
    this.measures = measures;
    this.key = (this.key && this.#findKey(this.key)) ?? this.storedKey ?? keys[0];
    if (this.rows.length === 0) this.addRule();
    // The reason why nothing can be saved stands there.
    if (this.#lacksStoredKey && !this.isAdvancedShown) this.toggleAdvanced();
    if (keys.length > 0) this.included.keepKeys(keys.map(({ keyId }) => keyId));
  }

  #findKey({ keyId }: FilterKey): FilterKey | undefined {
    return this.keys.find((key) => isSameId(key.keyId, keyId));
  }

  readonly #add = (rule: Rule): void => {
    this.#rowCount += 1;
    this.rows = [...this.rows, { id: this.#rowCount, rule }];
  };

  get #ownDates(): DateSetup | undefined {
    return this.hasOwnDates ? this.dateSetup : undefined;
  }

  readonly #proxy = makeFilterProxy({
    setDynamicDateSetup: (dateSetup) => {
      this.dateSetup = dateSetup ?? undefined;
      this.hasOwnDates = this.dateSetup !== undefined;
      void this.exchange.reload();
    },
    setFilters: (items) => this.included.merge(items),
  });

  #writeRequest(): object {
    if (this.rows.length === 0) refuse(getResourceText("NO_VALID_CRITERIA"));
    const { widgetId, autoApply } = this.host;
    return {
      dynamicFilterData: this.#writeRecord(),
      sid: this.#sid,
      ...(widgetId != null && { widgetId }),
      ...(autoApply === true && { autoApply }),
    };
  }

  /** As the server keeps it. */
  #writeRecord(): object {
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

/** A refusal without a word of the server is told as such. */
async function ask(...question: Parameters<typeof request>): Promise<unknown> {
  try {
    return await request(...question);
  } catch (failure) {
    const { response }: RequestFailure = Object(failure);
    throw response ? { response, message: getResourceText("UNKNOWN_ERROR") } : failure;
  }
}
