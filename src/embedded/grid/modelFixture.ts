import { isObject, type JsonObject, parseJson, toList, toObject } from "../../shared/core/json.ts";
import type { HandlerRequest } from "../widget/WidgetRequestQueue.ts";

interface Settings {
  /** Must differ between the grids of one page. */
  readonly id?: number;
  /** Whether rows are loaded in blocks while the user scrolls, instead of in pages. */
  readonly isEndless: boolean;
  /** Whether answers contain only the requested fields and those that have changed. */
  readonly isBare: boolean;
  /** Whether expanded rows are sent together with the rows below them. */
  readonly isNesting: boolean;
  /** Whether there is a column in which users enter figures. */
  readonly hasEntries?: boolean;
  /** The figures that this column has at the start, by host code. */
  readonly entered?: Readonly<Record<string, number>>;
  /** The order of the rows at the start. */
  readonly sort?: ServerState["sort"];
  /** Shows only some members, depending on the figures that are entered for them. */
  readonly passes?: "first ten" | "over 5000" | undefined;
}

interface ServerState {
  readonly isFiltered: boolean;
  readonly sort: { readonly field: string; readonly direction: string };
  readonly page: number;
  readonly hasAverage: boolean;
  /** Whether another part of the page has added a column. */
  readonly hasPlan: boolean;
  /** Whether the first two columns of figures are swapped. */
  readonly isTurned: boolean;
  readonly marked: boolean;
  readonly hidesTotals: boolean;
  readonly checked: readonly string[];
  readonly open: readonly string[];
  /** The entered figures by host code. */
  readonly entered: Readonly<Record<string, number>>;
}

const START: ServerState = {
  isFiltered: false,
  sort: { field: "sales", direction: "DESC" },
  page: 1,
  hasAverage: false,
  hasPlan: false,
  isTurned: false,
  marked: false,
  hidesTotals: false,
  checked: [],
  open: [],
  entered: {},
};

const PAGE_SIZE = 4;
export const MEMBERS = Array.from({ length: 14 }, (_, index) => `m${index}`);
const ACTION = "updateWidgetContext";

/** Simulates a server that stores the state of one grid and answers requests about it. */
export class GridModel {
  readonly settings: Settings;
  #state: ServerState;
  #previousStates: readonly ServerState[] = [];

  constructor(settings: Settings) {
    this.settings = settings;
    const { sort = START.sort, entered = START.entered } = settings;
    this.#state = { ...START, sort, entered };
  }

  /** Returns the whole widget. */
  describe(): JsonObject {
    const { id = 1, isEndless } = this.settings;
    return {
      id,
      type: "comparative",
      properties: {
        infiniteGridScrolling: isEndless,
        showGridToolbar: true,
        hideGridTotals: this.#state.hidesTotals,
        rowsGroupedBySansDefault: "firstBy",
      },
      context: { numCheckedMembers: this.#state.checked.length },
      swapGrid: this.#describeGrid(),
    };
  }

  /** What the user must see: the rows of the current page, or all rows of an endless grid. */
  get expected() {
    const { page, sort, checked, open, hidesTotals, marked } = this.#state;
    const { isEndless } = this.settings;
    const own = isEndless ? this.#members : this.#membersOn(page);
    const figures = this.#figures;
    const rows = own.flatMap((code) => {
      const isOpen = open.includes(pathOf(code));
      const row = [code, ...figures.map((name) => this.#figure(code, name))];
      const below = isOpen ? this.#listBelow(code).map(({ member, share }) => [member, share]) : [];
      return [[...row, checked.includes(code), isOpen], ...below];
    });
    const isAnyOpen = own.some((code) => open.includes(pathOf(code)));
    const columns = ["member", ...(isAnyOpen ? ["share"] : []), ...figures];
    const sums = this.#listTotals().filter(({ rowId }) => !hidesTotals || rowId !== "total");
    const totals = sums.map((row) => [row.rowId, ...figures.map((name) => row[name])]);
    const place = isEndless ? 0 : page;
    return { rows, columns, totals, sort, page: place, count: checked.length, marked };
  }

  get entered(): Readonly<Record<string, number>> {
    return this.#state.entered;
  }

  /** Saves an entered figure. Returns the changed widget, or a message if the server refuses the figure. */
  saveFigure({ focusId, value, measureName }: JsonObject): JsonObject {
    if (measureName !== "Forecast" || Number(value) % 10 === 0) return { message: "No." };
    const entered = { ...this.#state.entered, [String(focusId)]: Number(value) };
    return { widgets: [this.#change({ entered })] };
  }

  get checked(): readonly string[] {
    return this.#state.checked;
  }

  /** The rows below an expanded one must not be refused, because the grid would then show it collapsed. */
  canRefuse({ pathToExpand }: HandlerRequest): boolean {
    return !this.#state.open.includes(String(pathToExpand));
  }

  /**
   * Switches a filter, as another part of the page may do. If `isWhole`, the answer contains the whole
   * widget.
   */
  toggleFilter(isWhole: boolean): JsonObject {
    const answer = this.#change({ isFiltered: !this.#state.isFiltered, page: 1 });
    return isWhole ? this.describe() : answer;
  }

  /** Adds or removes a column, as another part of the page may do. */
  togglePlanColumn(): JsonObject {
    return this.#change({ hasPlan: !this.#state.hasPlan });
  }

  /**
   * Reverts the last change. Expanded rows stay expanded, because the server doesn't count that as a change.
   */
  undo(): JsonObject {
    const last = this.#previousStates.at(-1) ?? this.#state;
    const answer = this.#change({ ...last, open: this.#state.open });
    this.#previousStates = this.#previousStates.slice(0, -2);
    return answer;
  }

  answer(request: HandlerRequest): JsonObject {
    const { action, hostcode, pathToExpand, pathsToUpdateTrackingOn } = request;
    if (action === "togglegraphmarker") return this.#change({ marked: !this.#state.marked });
    if (action === "movecolumns") return this.#change({ isTurned: !this.#state.isTurned });
    if (action !== ACTION) {
      const paths = toList(pathsToUpdateTrackingOn).map((path) => JSON.stringify(path));
      const others = this.#state.open.filter((path) => !paths.includes(path));
      const opened = pathToExpand ? [String(pathToExpand)] : action === "expandrow" ? paths : [];
      this.#change({ open: [...new Set([...others, ...opened])] });
      if (!request.requestExpansionRows) return {};
      const columns = { share: { dataIndex: "share", text: "Share", groupBy: null } };
      return { children: this.#listBelow(String(hostcode)), columns, columnWidths: { member: 99 } };
    }
    return this.#update(request);
  }

  #update(request: HandlerRequest): JsonObject {
    const { newlyCheckedMembers, newlyUncheckedMembers, addedColumnType } = request;
    if (newlyCheckedMembers !== undefined) {
      const read = (membersJson: unknown) =>
        Object.keys(toObject(parseJson(String(membersJson)))).map((code) => code.slice(1));
      const gone = read(newlyUncheckedMembers);
      const all = [...new Set([...this.#state.checked, ...read(newlyCheckedMembers)])];
      return this.#change({ checked: all.filter((code) => !gone.includes(code)) });
    }
    if (addedColumnType || request.removedColumnDataIndex) {
      return this.#change({ hasAverage: Boolean(addedColumnType) });
    }
    if (request.properties) {
      const { hideGridTotals } = toObject(parseJson(String(request.properties)));
      return this.#change({ hidesTotals: hideGridTotals === true });
    }
    const [order] = toList(request.sort).map(toObject);
    const requestedPage = Number(
      request.newGridPage ?? request.NewGridPage ?? (order ? 1 : this.#state.page),
    );
    const sort = order && { field: String(order.property), direction: String(order.direction) };
    const page = Math.min(requestedPage, this.#pages);
    // In an endless grid, the answer to a new order may contain no rows.
    const isOrder = sort !== undefined && !isSame(sort, this.#state.sort);
    const rows = isOrder && this.settings.isEndless ? [] : ["records", "paging"];
    const changedParts = [...rows, ...(sort ? ["sortInfo"] : [])];
    // An order without a page requests the whole grid.
    const isWhole = sort !== undefined && request.newGridPage === undefined;
    const all = Object.keys(this.#describeGrid());
    return this.#change({ page, ...(sort && { sort }) }, isWhole ? all : changedParts);
  }

  /**
   * Applies a change. The answer contains the fields in `sentFields`, or by default those that have changed.
   */
  #change(change: Partial<ServerState>, sentFields?: readonly string[]): JsonObject {
    const before = this.#describeGrid();
    const { hidesTotals } = this.#state;
    this.#previousStates = [...this.#previousStates, this.#state];
    this.#state = { ...this.#state, ...change };
    const all = this.describe();
    if (!this.settings.isBare) return all;
    const now = Object.entries(toObject(all.swapGrid));
    // In an endless grid, `paging` says where the rows belong, so it is always sent.
    const isNew = ([name, value]: [string, unknown]) =>
      !isSame(value, before[name]) || (name === "paging" && this.settings.isEndless);
    const isTold = (entry: [string, unknown]) =>
      sentFields ? sentFields.includes(entry[0]) : isNew(entry);
    return {
      id: all.id,
      context: all.context,
      ...(hidesTotals !== this.#state.hidesTotals && {
        properties: { hideGridTotals: this.#state.hidesTotals },
      }),
      swapGrid: Object.fromEntries(now.filter(isTold)),
    };
  }

  #describeGrid(): JsonObject {
    const { page, sort, hasAverage, hasPlan, checked, open, marked } = this.#state;
    const { isNesting } = this.settings;
    const names = ["member", ...(isNesting ? ["share"] : []), ...this.#figures];
    const headers = names.map((id) => {
      const isHidden = id === "share";
      const own = { headerSubType: "customField", userDefinedVariableName: "Forecast" };
      const header = { dataIndex: id, text: id, sortable: true, hidden: isHidden, tooltip: null };
      return [id, id === "own" ? { ...header, ...own } : header];
    });
    const records = this.#membersOn(page).map((code) => {
      const isOpen = open.includes(pathOf(code));
      return {
        ...this.#describeMember(code, pathOf(code)),
        groupBy: 1,
        leaf: false,
        expanded: isOpen,
        checked: checked.includes(code),
        sales: this.#figure(code, "sales"),
        stock: this.#figure(code, "stock"),
        ...(hasAverage && { average: this.#figure(code, "average") }),
        ...(hasPlan && { plan: this.#figure(code, "plan") }),
        ...this.#listEntered(code),
        ...(isOpen && isNesting && { children: this.#listBelow(code) }),
      };
    });
    return {
      columns: { headerTrees: names.map((id) => ({ id })), headerMap: Object.fromEntries(headers) },
      records,
      paging: {
        currentPage: Math.min(page, this.#pages),
        totalPages: this.#pages,
        pageSize: PAGE_SIZE,
        totalRecords: this.#members.length,
      },
      rowTotals: this.#listTotals(),
      sortInfo: sort,
      graphIndicators: { sales: marked },
    };
  }

  get #figures(): readonly string[] {
    const { isTurned, hasAverage, hasPlan } = this.#state;
    const first = isTurned ? ["stock", "sales"] : ["sales", "stock"];
    const own = this.settings.hasEntries ? ["own"] : [];
    return [...first, ...(hasAverage ? ["average"] : []), ...(hasPlan ? ["plan"] : []), ...own];
  }

  get #members(): readonly string[] {
    const { isFiltered } = this.#state;
    return this.#pass(MEMBERS.filter((_, index) => !isFiltered || index % 3 !== 0));
  }

  /** Returns the members that are shown, in their order. */
  #pass(codes: readonly string[]): readonly string[] {
    const { passes } = this.settings;
    const { field, direction } = this.#state.sort;
    const sort = (name: string, sign: number) => (one: string, other: string) =>
      sign * (Number(this.#figure(one, name)) - Number(this.#figure(other, name)));
    const most = codes.toSorted(sort("own", -1)).slice(0, 10);
    const isShown = (code: string) =>
      passes === "over 5000"
        ? Number(this.#figure(code, "own")) > 5000
        : !passes || most.includes(code);
    return codes.filter(isShown).toSorted(sort(field, direction === "ASC" ? 1 : -1));
  }

  get #pages(): number {
    return Math.max(1, Math.ceil(this.#members.length / PAGE_SIZE));
  }

  #membersOn(page: number): readonly string[] {
    const first = (Math.min(page, this.#pages) - 1) * PAGE_SIZE;
    return this.#members.slice(first, first + PAGE_SIZE);
  }

  #listEntered(code: string): JsonObject {
    return this.settings.hasEntries ? { own: this.#figure(code, "own") } : {};
  }

  /** All figures change when the filter is switched. */
  #figure(code: string, name: string): string {
    if (name === "own") return String(this.#state.entered[code] ?? "");
    const number = Number(code.slice(1)) + 1;
    const factor = { sales: 17, stock: 29, average: 41, plan: 53 }[name] ?? 1;
    return String(((number * factor) % 101) + (this.#state.isFiltered ? 0.5 : 0));
  }

  #listBelow(code: string): readonly JsonObject[] {
    return this.#pass(["a", "b"].map((name) => `${code}${name}`)).map((own) => ({
      ...this.#describeMember(own, pathOf(code, own)),
      groupBy: 2,
      leaf: true,
      checked: null,
      share: `${this.#figure(code, "sales")} ${own.at(-1)}`,
      ...this.#listEntered(own),
    }));
  }

  #describeMember(code: string, path: string): JsonObject {
    const codes = { hostcode: code, encodedHostcode: `e${code}` };
    return { rowId: `r${code}`, path, ...codes, member: code, memberDescription: null };
  }

  #listTotals(): readonly JsonObject[] {
    const { checked } = this.#state;
    const add = (codes: readonly string[]) => {
      const sum = (name: string) =>
        codes.reduce((all, code) => all + Number(this.#figure(code, name)), 0);
      return Object.fromEntries(this.#figures.map((name) => [name, String(sum(name))]));
    };
    const own = this.#members.filter((code) => checked.includes(code));
    const selected = { rowId: "selected", member: "Selected", ...add(own) };
    const total = { rowId: "total", member: "Total", ...add(this.#members) };
    return checked.length > 0 ? [selected, total] : [total];
  }
}

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

const pathOf = (...codes: readonly string[]) =>
  JSON.stringify(codes.map((hostCode) => ({ hostCode, description: hostCode })));

export type RequestOutcome = "refused" | "lost" | "done at once" | "done late";

interface Entry {
  readonly request: HandlerRequest;
  readonly outcome: RequestOutcome;
  answer?: JsonObject | undefined;
  settle(answer: JsonObject | undefined): void;
}

const isOfWhole = ({ sort, newGridPage }: HandlerRequest) =>
  sort !== undefined && newGridPage === undefined;

/** Whether the grid loads its whole state again if the answer to this request is lost. */
function changesGrid(request: HandlerRequest): boolean {
  const names = ["addedColumnType", "removedColumnDataIndex", "newlyCheckedMembers"];
  const isOfColumns = ["togglegraphmarker", "movecolumns"].includes(request.action);
  return isOfColumns || names.some((name) => request[name] !== undefined);
}

/**
 * Sends requests one after the other, as a page does, but delivers an answer only when the test calls
 * `deliverNext`.
 */
export class SlowConnection {
  readonly #model: GridModel;
  readonly #chooseOutcome: () => RequestOutcome;
  #entries: readonly Entry[] = [];
  hasRefused = false;
  /** Whether an answer was lost. Until the whole grid has been requested again, no request is refused. */
  #hasLost = false;

  constructor(model: GridModel, chooseFate: () => RequestOutcome) {
    this.#model = model;
    this.#chooseOutcome = chooseFate;
  }

  get isBusy(): boolean {
    return this.#entries.length > 0;
  }

  readonly sendRequest = (request: HandlerRequest): Promise<JsonObject | undefined> =>
    new Promise((settle) => {
      const chosen = this.#chooseOutcome();
      const outcome = this.#canBe(chosen, request) ? chosen : "done late";
      this.#hasLost = outcome === "lost" || (this.#hasLost && !isOfWhole(request));
      this.#entries = [...this.#entries, { request, outcome, settle }];
      if (this.#entries.length === 1) this.#send();
    });

  #canBe(outcome: RequestOutcome, request: HandlerRequest): boolean {
    if (outcome === "refused") return !this.#hasLost && this.#model.canRefuse(request);
    return outcome !== "lost" || changesGrid(request);
  }

  /** Delivers the next answer, and returns a description of it. */
  deliverNext(): string {
    const [first, ...others] = this.#entries;
    if (!first) return "nothing";
    const { outcome, request } = first;
    const isLate = outcome === "done late" || outcome === "lost";
    const answer = isLate ? this.#model.answer(request) : first.answer;
    this.hasRefused ||= outcome === "refused";
    this.#entries = others;
    this.#send();
    first.settle(outcome === "lost" ? undefined : copy(answer));
    return `${outcome}: ${JSON.stringify(request)}`;
  }

  #send(): void {
    const [first] = this.#entries;
    if (first?.outcome === "done at once") first.answer = this.#model.answer(first.request);
  }
}

/** Each answer consists of new objects, as if it came from a server. */
export function copy<Value>(value: Value): Value {
  return isObject(value) ? JSON.parse(JSON.stringify(value)) : value;
}

/** Waits until all code that waits for an answer has processed it. */
export async function flushPromises(): Promise<void> {
  for (let turns = 20; turns > 0; turns--) await Promise.resolve();
}
