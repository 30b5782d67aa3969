import { computed } from "mobx";
import type { Drawing } from "../../shared/charts/Chart.ts";
import { colorScaleOf } from "../../shared/charts/colorScale.ts";
import { defaultColors } from "../../shared/charts/colors.ts";
import { look } from "../../shared/charts/look.ts";
import type { PlotBand } from "../../shared/charts/options.ts";
import type { Range } from "../../shared/charts/range.ts";
import type { Scene, Selection, SwitchedOff, Target } from "../../shared/charts/scene.ts";
import type { JsonObject } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { readWord } from "../../shared/core/readers.ts";
import { Tied } from "../../shared/core/Tied.ts";
import { isTextOf } from "../../shared/text/comparedTexts.ts";
import { keyTextOf } from "../widgets/keyDimension.ts";
import { pinnedMembersOf } from "../widgets/pinnedMembers.ts";
import type { TappedMember } from "../widgets/TappedMember.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { Anchor, WidgetHost } from "../widgets/WidgetHost.ts";
import { type MemberTarget, withBandAround, withBands } from "./bands.ts";
import { listMembers, toggleMember } from "./cross-tab/members.ts";
import { selectDates } from "./dateSelection.ts";
import { CHART_NEEDS, enlargementIn, GAUGE_NEEDS, type Room } from "./enlargement.ts";
import { pointOf, readColoredRanges, writeValue } from "./gauge/prepareGauge.ts";
import { hasValues } from "./hasValues.ts";
import { type LegendEntry, legendOf } from "./legend.ts";
import { type Figure, listFigures } from "./listFigures.ts";
import { type ChartMember, describeMember } from "./memberInfo.ts";
import { type ChartKind, mergeConfigs, settingOf } from "./preparation/ChartKind.ts";
import { chartKindOf, chartKinds } from "./preparation/chartKinds.ts";
import { focusOf, pulledSlice, pullOut } from "./preparation/pie.ts";
import { prepareChart } from "./preparation/prepareChart.ts";
import { readFocus, readWidgetChart } from "./readWidgetChart.ts";
import { withLinesThrough } from "./scattergram/withLinesThrough.ts";
import { switchedOffAtFirst, toggleSeries } from "./switchedOff.ts";
import type { WidgetChart } from "./WidgetChart.ts";

/** What a server must allow for a drag to mean something. */
const selectFeatures = {
  chartSelect: ["rangeSelectionAllowed"],
  areaSelect: ["rangeSelectionAllowed", "allowScattergramRubberband"],
} as const;

/** The chart of one widget: what to draw, and what taps and drags on it mean. */
export class ChartContent {
  readonly widget: Widget;
  readonly #host: WidgetHost;
  room: Room = { width: 0, height: 0, textScale: 1 };
  readonly #switchedOff = new Tied<SwitchedOff>(() => this.widget.chart);
  /** The slice that taps have pulled out; null if they have pushed it back. */
  readonly #pulledOut = new Tied<number | null>(() => this.widget.chart);
  /** What was tapped last, and who that is. */
  #tapped: { readonly target: MemberTarget; readonly member: TappedMember } | undefined;
  /** As it was before a look at the grid. */
  left: Scene | undefined;
  /** The member that a panel tells of. */
  opened: TappedMember | undefined;

  constructor(widget: Widget, host: WidgetHost) {
    this.widget = widget;
    this.#host = host;
    // The view comes and goes, and knows by this that the members are still the same.
    observeFields(this, { given: computed({ keepAlive: true }) });
  }

  get kind(): ChartKind {
    return chartKindOf(this.widget.type) ?? chartKinds.comparative;
  }

  /** The chart as the server sent it, which is read once for each answer. */
  get given(): WidgetChart {
    return readWidgetChart(this.widget.chart ?? {});
  }

  /** What the chart says of its form or, where it doesn't, the widget. */
  get info(): JsonObject {
    return this.widget.getWidgetInfo() ?? { ...this.widget.properties };
  }

  /** How much larger than usual the chart is drawn. */
  get enlargement(): number {
    const needs = this.kind === chartKinds.gauge ? GAUGE_NEEDS : CHART_NEEDS;
    return enlargementIn(this.room, needs, mergeConfigs(this.kind, this.given));
  }

  /** What it is drawn in, before it is enlarged. */
  get size(): { readonly width: number; readonly height: number } {
    const { enlargement, room } = this;
    return { width: room.width / enlargement, height: room.height / enlargement };
  }

  leave(scene: Scene | undefined): void {
    this.left = scene;
  }

  get isLegendHidden(): boolean {
    return this.widget.properties?.hideLegend === true || this.info.hideLegend === true;
  }

  /** The server's chart under the client's rules, ready to be drawn. */
  get options(): WidgetChart {
    const { properties = {} } = this.widget;
    return prepareChart(this.given, {
      kind: this.kind,
      properties,
      info: this.info,
      isLegendHidden: this.isLegendHidden,
      canSelect: this.canSelect,
      ...this.size,
      colors: this.#paletteColors(properties.selectedChartPalette),
      seriesColors: this.#host.seriesColors,
      colorAxisSettings: this.widget.colorAxisSettings,
      coloredRanges: readColoredRanges(this.widget.coloredRanges),
    });
  }

  get hidden(): SwitchedOff {
    return this.#switchedOff.value ?? switchedOffAtFirst(this.given);
  }

  /** Undefined while there is no room to draw in, or nothing to draw. */
  get drawing(): Drawing | undefined {
    const { width, height } = this.size;
    if (width <= 0 || height <= 0 || !this.widget.chart) return undefined;
    return {
      options: this.#withOpened(this.#withPins(this.#withRanges(this.#withSlices(this.options)))),
      width,
      height,
      hidden: this.hidden,
      locale: this.#host.locale,
      focus: readFocus(this.info.paging),
    };
  }

  get legend(): readonly LegendEntry[] {
    if (!settingOf(this.kind, "hasLegend") || this.isLegendHidden) return [];
    const { options, hidden } = this;
    // The chart explains its colours itself.
    if (colorScaleOf(options)) return [];
    return this.kind === chartKinds.crosstab
      ? listMembers(options, hidden)
      : legendOf(options, hidden, focusOf(this.widget));
  }

  /** Slices leave room beside them for a legend, unless their labels stand there. */
  get hasLegendBeside(): boolean {
    if (this.kind !== chartKinds.mix) return false;
    const [labels] = [this.options.series?.[0]?.dataLabels].flat();
    return !labels?.enabled && !labels?.nameLabelsEnabled;
  }

  /** The server sent something that can be drawn, even if it is switched off. */
  get hasFigures(): boolean {
    if (!this.widget.chart) return false;
    // The one value of a gauge may be there as words alone, and gives way to a title.
    if (this.kind === chartKinds.gauge) return !this.#hasTitle && pointOf(this.given) !== undefined;
    return hasValues(this.options);
  }

  /** There is nothing to see. A title takes the place of what is missing. */
  get isEmpty(): boolean {
    return this.widget.chart !== undefined && !this.#hasTitle && !this.hasFigures;
  }

  get #hasTitle(): boolean {
    return Boolean(this.options.title?.text);
  }

  /** What the chart shows in words: place by place, and there series by series. */
  get figures(): readonly (readonly Figure[])[] {
    return listFigures(
      this.options,
      this.hidden,
      (target) => this.#describe(target),
      this.#host.texts,
    );
  }

  /** What the chart says to those who do not see it. */
  get label(): string {
    const { title } = this.widget;
    if (this.isEmpty) return `${title}: ${this.#host.texts.NO_DATA_AVAILABLE}`;
    if (this.kind !== chartKinds.gauge) return title;
    const point = pointOf(this.given);
    return point ? `${title}: ${writeValue(point, this.#host.locale)}` : title;
  }

  /** All members are on show at once: there is no place along an axis to which one could be led. */
  get isWithoutPlaces(): boolean {
    const isTreeMap = this.options.series?.some(({ type }) => type === "treemap") === true;
    return this.kind === chartKinds.scattergram || isTreeMap;
  }

  get hasPointTaps(): boolean {
    return settingOf(this.kind, "hasPointTaps") === true;
  }

  get hasLegendTaps(): boolean {
    return settingOf(this.kind, "hasLegendTaps") === true;
  }

  /** Whether a drag across the plot marks dates, or points in a box. */
  get canSelect(): boolean {
    const { disabled, features, isReadOnly } = this.#host;
    if (isReadOnly || disabled.chartSelection) return false;
    const action = settingOf(this.kind, "selectAction") ?? "none";
    return action !== "none" && selectFeatures[action].every((name) => features.hasFeature(name));
  }

  resize(width: number, height: number, textScale = 1): void {
    const { room } = this;
    if (width === room.width && height === room.height && textScale === room.textScale) return;
    this.room = { width, height, textScale };
  }

  /** Switches a series off or on again, or a single point of it. */
  toggleSeriesVisibility(series: number, point?: number): void {
    const { hidden, options } = this;
    const isOfMember = this.kind === chartKinds.crosstab && point !== undefined;
    this.#switchedOff.value = isOfMember
      ? toggleMember(options, hidden, { series, point })
      : toggleSeries(options, hidden, series, point);
  }

  /** Reports what was tapped; `anchor` is where a panel about it may open. */
  tap(target: Target, anchor: Anchor): void {
    if (target.kind === "band") {
      void this.#offerRemoval(target.band);
      return;
    }
    const member = this.hasPointTaps ? this.#describe(target) : undefined;
    if (member) {
      this.#tapped = { target, member };
      this.#host.events.fireEvent("membertap", this.widget, member, anchor);
    }
    if (this.kind === chartKinds.mix) this.#pullOut(target.index);
  }

  /** Tells of a member of the first group as a tap on its point would. False if it has none. */
  tellOf(hostCode: string | undefined, anchor: Anchor): boolean {
    const points = this.figures.flat().map(({ target }) => target);
    const group = keyTextOf(this.widget.firstBy ?? {});
    const target = points.find((one) => {
      const member = this.#describe(one);
      // In a cross tab, a member of the other group can have the same code.
      return member?.hostCode === hostCode && keyTextOf(member ?? {}) === group;
    });
    if (target) this.tap(target, anchor);
    return target !== undefined;
  }

  #describe(target: MemberTarget): ChartMember | undefined {
    const tapped = { chart: this.options, widget: this.widget, index: target.index };
    if (target.kind === "member") return settingOf(this.kind, "describeName")?.(tapped);
    const { locale, texts } = this.#host;
    const { series } = target;
    const member = settingOf(this.kind, "describePoint")?.({ ...tapped, locale, texts, series });
    // What sums up the others is no member, and nothing can be done with it.
    return !member?.hostCode && isTextOf("TOTAL", member?.name) ? undefined : member;
  }

  /** Takes up what a drag has marked, where it means something. */
  select({ min, max, across }: Selection): void {
    if (!this.canSelect) return;
    if (!across) {
      this.#selectDates({ min, max });
      return;
    }
    const area = { xMin: min, xMax: max, yMin: across.min, yMax: across.max };
    this.#host.events.fireEvent("areaselection", this.widget, area);
  }

  /** Marks the dates that a drag covered, to compare them with others. */
  #selectDates(range: Range): void {
    const selection = selectDates(this.options, range);
    if (!selection) return;
    const { id } = this.widget;
    this.#host.dateRanges.add(id, selection);
    const { parameters, events } = this.#host;
    parameters.updateWidgetParameter(id, "selectedMembersForDateRange", selection.hostCodes);
    events.fireEvent("dateselection", this.widget);
  }

  async #offerRemoval({ id }: PlotBand): Promise<void> {
    const range = this.#host.dateRanges.of(this.widget.id).find((one) => one.id === id);
    if (!range || !this.canSelect) return;
    const { messages, texts, events } = this.#host;
    const title = `${range.xMinDate}-${range.xMaxDate}`;
    if (!(await messages.confirm(title, texts.REMOVE_SELECTED_PLOT_BAND))) return;
    this.#host.dateRanges.remove(range.id);
    if (this.#host.dateRanges.of(this.widget.id).length === 0) {
      const { parameters } = this.#host;
      parameters.updateWidgetParameter(this.widget.id, "selectedMembersForDateRange", null);
    }
    events.fireEvent("dateselection", this.widget);
  }

  /** One slice is out at a time: a further tap pushes it back. */
  #pullOut(slice: number): void {
    const isOut = pulledSlice(this.#withSlices(this.options)) === slice;
    this.#pulledOut.value = isOut ? null : slice;
  }

  #withSlices(options: WidgetChart): WidgetChart {
    const { value: slice } = this.#pulledOut;
    return slice === undefined ? options : pullOut(options, slice);
  }

  #withRanges(options: WidgetChart): WidgetChart {
    const ranges = this.#host.dateRanges.of(this.widget.id);
    if (ranges.length === 0) return options;
    const bands = ranges.map(({ id, min, max }) => ({
      id,
      from: min,
      to: max,
      color: look.selection,
      zIndex: 3,
      isTappable: true,
    }));
    return withBands(options, bands);
  }

  /** Its panel covers much of a phone: a band over the whole height tells which member is meant. */
  #withOpened(chart: WidgetChart): WidgetChart {
    if (!this.opened || this.#tapped?.member !== this.opened) return chart;
    // The points of a scattergram share no places: only both measures tell one from its neighbours.
    const mark = this.kind === chartKinds.scattergram ? withLinesThrough : withBandAround;
    return mark(chart, this.#tapped.target);
  }

  /** Pinned members stand out, and so does the one that a search has led to. */
  #withPins(chart: WidgetChart): WidgetChart {
    const { info, widget } = this;
    const hostCodes = pinnedMembersOf(widget, this.#host.parameters);
    const [first, ...others] = chart.xAxis ?? [];
    // In groups, that is the first one below the member that was searched.
    const focus = first?.groupedCategories ? undefined : readFocus(info.paging);
    if ((hostCodes.length === 0 && focus === undefined) || !first?.categories) return chart;
    const pinnedMembers = [...first.categories.keys()].filter(
      (index) =>
        index === focus ||
        hostCodes.includes(describeMember({ chart, widget, index })?.hostCode ?? ""),
    );
    return { ...chart, xAxis: [{ ...first, pinnedMembers }, ...others] };
  }

  /** Servers without palettes may still have colours of their own. */
  #paletteColors(paletteId: unknown): readonly string[] {
    const { colorPalettes: palettes, seriesColors } = this.#host;
    const palette = palettes.find((one) => one.paletteId === readWord(paletteId)) ?? palettes[0];
    const colors = palette?.colors.length ? palette.colors : seriesColors;
    return colors?.length ? colors : defaultColors;
  }
}
