import { computed } from "mobx";
import type { DrawingInput } from "../../shared/charts/Chart.ts";
import { createColorScale } from "../../shared/charts/colorScale.ts";
import { defaultColors } from "../../shared/charts/colors.ts";
import type { PlotBand } from "../../shared/charts/options.ts";
import type { Range } from "../../shared/charts/range.ts";
import type { ChartSelection, HiddenPoints, Scene, TapTarget } from "../../shared/charts/scene.ts";
import { theme } from "../../shared/charts/theme.ts";
import type { JsonObject } from "../../shared/core/json.ts";
import { OwnedValue } from "../../shared/core/OwnedValue.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { readTextOrNumber } from "../../shared/core/readers.ts";
import { isTranslationOf } from "../../shared/text/serverTexts.ts";
import { keyDimensionIdOf } from "../widgets/keyDimension.ts";
import { pinnedMembersOf } from "../widgets/pinnedMembers.ts";
import type { TappedMember } from "../widgets/TappedMember.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { Anchor, WidgetHost } from "../widgets/WidgetHost.ts";
import { type MemberTarget, withBands, withHighlightBand } from "./bands.ts";
import {
  type AvailableSpace,
  CHART_NEEDS,
  calculateEnlargement,
  GAUGE_NEEDS,
} from "./calculateEnlargement.ts";
import { type ChartMember, getAxisMember } from "./chartMembers.ts";
import { createMemberLegend, toggleMemberVisibility } from "./cross-tab/memberLegend.ts";
import { findDateSelection } from "./dateSelection.ts";
import { formatGaugeValue, getGaugePoint, readColoredRanges } from "./gauge/createGaugeOptions.ts";
import { hasVisibleValues } from "./hasVisibleValues.ts";
import { getInitiallyHiddenSeries, toggleVisibility } from "./hiddenPoints.ts";
import { createLegend, type LegendEntry } from "./legend.ts";
import { type Figure, listFigures } from "./listFigures.ts";
import { addKindDefaults, type ChartKind, getKindSetting } from "./preparation/ChartKind.ts";
import { chartKinds, findChartKind } from "./preparation/chartKinds.ts";
import { createChartOptions } from "./preparation/createChartOptions.ts";
import {
  explodeSlice,
  findExplodedSlice,
  getFocusedHostCode,
} from "./preparation/createPieOptions.ts";
import { readFocusedMemberIndex, readWidgetChart } from "./readWidgetChart.ts";
import { withCrosshair } from "./scattergram/withCrosshair.ts";
import type { WidgetChart } from "./WidgetChart.ts";

/** The features that the server must have for each kind of selection. */
const REQUIRED_FEATURES = {
  chartSelect: ["rangeSelectionAllowed"],
  areaSelect: ["rangeSelectionAllowed", "allowScattergramRubberband"],
} as const;

/** The state of a chart widget: what it draws, and what taps and drags do. */
export class ChartContent {
  readonly widget: Widget;
  readonly #host: WidgetHost;
  availableSpace: AvailableSpace = { width: 0, height: 0, textScale: 1 };
  readonly #hiddenPoints = new OwnedValue<HiddenPoints>(() => this.widget.chart);
  /** The index of the slice that the user has pulled out of the pie. Null if the user has pushed it back. */
  readonly #explodedSlice = new OwnedValue<number | null>(() => this.widget.chart);
  /** The point or name that was tapped last, and its member. */
  #tapped: { readonly target: MemberTarget; readonly member: TappedMember } | undefined;
  /**
   * What the chart showed when its view was last removed, for example because the user opened the grid. The
   * next view restores the scroll position from it.
   */
  savedScene: Scene | undefined;
  memberWithOpenPanel: TappedMember | undefined;

  constructor(widget: Widget, host: WidgetHost) {
    this.widget = widget;
    this.#host = host;
    // Keep the `serverChart` object while no view is mounted. Otherwise, the next view would treat the same
    // members as new ones, and lose its scroll position.
    observeFields(this, { serverChart: computed({ keepAlive: true }) });
  }

  get kind(): ChartKind {
    return findChartKind(this.widget.type) ?? chartKinds.comparative;
  }

  /** The server's chart, without fields of unexpected types. */
  get serverChart(): WidgetChart {
    return readWidgetChart(this.widget.chart ?? {});
  }

  /** The `widgetInfo` in the server's chart or, without one, the widget's properties. */
  get widgetInfo(): JsonObject {
    return this.widget.copyChartSettings() ?? { ...this.widget.properties };
  }

  /** The scale at which the chart is drawn. 1 is the usual size. */
  get enlargementFactor(): number {
    const needs = this.kind === chartKinds.gauge ? GAUGE_NEEDS : CHART_NEEDS;
    return calculateEnlargement(
      this.availableSpace,
      needs,
      addKindDefaults(this.kind, this.serverChart),
    );
  }

  /** The size of the drawing before it is enlarged. */
  get size(): { readonly width: number; readonly height: number } {
    const { enlargementFactor, availableSpace } = this;
    return {
      width: availableSpace.width / enlargementFactor,
      height: availableSpace.height / enlargementFactor,
    };
  }

  saveScene(scene: Scene | undefined): void {
    this.savedScene = scene;
  }

  get isLegendHidden(): boolean {
    return this.widget.properties?.hideLegend === true || this.widgetInfo.hideLegend === true;
  }

  /** The options with which the chart is drawn, without highlights and selections. */
  get chartOptions(): WidgetChart {
    const { properties = {} } = this.widget;
    return createChartOptions(this.serverChart, {
      kind: this.kind,
      properties,
      widgetInfo: this.widgetInfo,
      isLegendHidden: this.isLegendHidden,
      canSelectByDrag: this.canSelectByDrag,
      ...this.size,
      colors: this.#getPaletteColors(properties.selectedChartPalette),
      seriesColors: this.#host.seriesColors,
      colorAxisSettings: this.widget.colorAxisSettings,
      coloredRanges: readColoredRanges(this.widget.coloredRanges),
    });
  }

  get hiddenPoints(): HiddenPoints {
    return this.#hiddenPoints.value ?? getInitiallyHiddenSeries(this.serverChart);
  }

  /** Undefined while the widget has no size or no chart. */
  get drawingInput(): DrawingInput | undefined {
    const { width, height } = this.size;
    if (width <= 0 || height <= 0 || !this.widget.chart) return undefined;
    return {
      options: this.#markTappedMember(
        this.#highlightPinnedMembers(
          this.#markSelectedDates(this.#withExplodedSlice(this.chartOptions)),
        ),
      ),
      width,
      height,
      hidden: this.hiddenPoints,
      locale: this.#host.locale,
      focus: readFocusedMemberIndex(this.widgetInfo.paging),
    };
  }

  get legend(): readonly LegendEntry[] {
    if (!getKindSetting(this.kind, "hasLegend") || this.isLegendHidden) return [];
    const { chartOptions, hiddenPoints } = this;
    // The scale below the chart already explains the colours.
    if (createColorScale(chartOptions)) return [];
    return this.kind === chartKinds.crosstab
      ? createMemberLegend(chartOptions, hiddenPoints)
      : createLegend(chartOptions, hiddenPoints, getFocusedHostCode(this.widget));
  }

  /** Whether the legend can be beside the chart. A pie leaves room there, unless its slices have labels. */
  get hasRoomForLegendBeside(): boolean {
    if (this.kind !== chartKinds.mix) return false;
    const [labels] = [this.chartOptions.series?.[0]?.dataLabels].flat();
    return !labels?.enabled && !labels?.nameLabelsEnabled;
  }

  /** Whether the server has sent values that can be drawn. Hidden series count, too. */
  get hasFigures(): boolean {
    if (!this.widget.chart) return false;
    // A gauge may show a text instead of a number. If the chart has a title, the gauge only shows this title.
    if (this.kind === chartKinds.gauge)
      return !this.#hasTitle && getGaugePoint(this.serverChart) !== undefined;
    return hasVisibleValues(this.chartOptions);
  }

  /**
   * Whether to show a message that there is no data. False if the chart has a title, because that is already
   * such a message.
   */
  get isEmpty(): boolean {
    return this.widget.chart !== undefined && !this.#hasTitle && !this.hasFigures;
  }

  get #hasTitle(): boolean {
    return Boolean(this.chartOptions.title?.text);
  }

  /** The values of the chart as texts for screen readers, grouped by their position on the axis. */
  get figuresByPosition(): readonly (readonly Figure[])[] {
    return listFigures(
      this.chartOptions,
      this.hiddenPoints,
      (target) => this.#memberAt(target),
      this.#host.texts,
    );
  }

  get accessibleName(): string {
    const { title } = this.widget;
    if (this.isEmpty) return `${title}: ${this.#host.texts.NO_DATA_AVAILABLE}`;
    if (this.kind !== chartKinds.gauge) return title;
    const point = getGaugePoint(this.serverChart);
    return point ? `${title}: ${formatGaugeValue(point, this.#host.locale)}` : title;
  }

  /** Whether the chart always shows all members, so that a search can't scroll to one of them. */
  get alwaysShowsAllMembers(): boolean {
    const isTreeMap = this.chartOptions.series?.some(({ type }) => type === "treemap") === true;
    return this.kind === chartKinds.scattergram || isTreeMap;
  }

  get canTapPoints(): boolean {
    return getKindSetting(this.kind, "hasPointTaps") === true;
  }

  get canTapLegend(): boolean {
    return getKindSetting(this.kind, "hasLegendTaps") === true;
  }

  /** Whether a drag selects dates or an area. */
  get canSelectByDrag(): boolean {
    const { disabledActions, features, isReadOnly } = this.#host;
    if (isReadOnly || disabledActions.chartSelection) return false;
    const action = getKindSetting(this.kind, "selectAction") ?? "none";
    return (
      action !== "none" && REQUIRED_FEATURES[action].every((name) => features.hasFeature(name))
    );
  }

  resize(width: number, height: number, textScale = 1): void {
    const { availableSpace } = this;
    if (
      width === availableSpace.width &&
      height === availableSpace.height &&
      textScale === availableSpace.textScale
    )
      return;
    this.availableSpace = { width, height, textScale };
  }

  /**
   * Hides or shows a series or, with `point`, only this point. In a cross tab, all points of the same member
   * follow.
   */
  toggleSeriesVisibility(series: number, point?: number): void {
    const { hiddenPoints, chartOptions } = this;
    const hidesWholeMember = this.kind === chartKinds.crosstab && point !== undefined;
    this.#hiddenPoints.value = hidesWholeMember
      ? toggleMemberVisibility(chartOptions, hiddenPoints, { series, point })
      : toggleVisibility(chartOptions, hiddenPoints, series, point);
  }

  /** Handles a tap on the chart. A panel about the tapped member opens at `anchor`. */
  handleTap(target: TapTarget, anchor: Anchor): void {
    if (target.kind === "band") {
      void this.#confirmBandRemoval(target.band);
      return;
    }
    const member = this.canTapPoints ? this.#memberAt(target) : undefined;
    if (member) {
      this.#tapped = { target, member };
      this.#host.events.fireEvent("membertap", this.widget, member, anchor);
    }
    if (this.kind === chartKinds.mix) this.#toggleExplodedSlice(target.index);
  }

  /** Does the same as a tap on the point of this member. Returns false if the chart has no such point. */
  tapMember(hostCode: string | undefined, anchor: Anchor): boolean {
    const points = this.figuresByPosition.flat().map(({ target }) => target);
    const group = keyDimensionIdOf(this.widget.firstBy ?? {});
    const target = points.find((candidate) => {
      const member = this.#memberAt(candidate);
      // In a cross tab, a member of the other group-by can have the same code.
      return member?.hostCode === hostCode && keyDimensionIdOf(member ?? {}) === group;
    });
    if (target) this.handleTap(target, anchor);
    return target !== undefined;
  }

  #memberAt(target: MemberTarget): ChartMember | undefined {
    const tapped = { chart: this.chartOptions, widget: this.widget, index: target.index };
    if (target.kind === "member") return getKindSetting(this.kind, "getAxisMember")?.(tapped);
    const { locale, texts } = this.#host;
    const { series } = target;
    const member = getKindSetting(
      this.kind,
      "getPointMember",
    )?.({ ...tapped, locale, texts, series });
    // A total is not a member, so a tap on it does nothing.
    return !member?.hostCode && isTranslationOf("TOTAL", member?.name) ? undefined : member;
  }

  /** Selects what the user has marked with a drag: dates or, with `across`, an area. */
  selectDatesOrArea({ min, max, across }: ChartSelection): void {
    if (!this.canSelectByDrag) return;
    if (!across) {
      this.#selectDates({ min, max });
      return;
    }
    const area = { xMin: min, xMax: max, yMin: across.min, yMax: across.max };
    this.#host.events.fireEvent("areaselection", this.widget, area);
  }

  /** Marks the selected dates, so that the user can compare them with others. */
  #selectDates(range: Range): void {
    const selection = findDateSelection(this.chartOptions, range);
    if (!selection) return;
    const { id } = this.widget;
    this.#host.dateRanges.add(id, selection);
    const { parameters, events } = this.#host;
    parameters.updateWidgetParameter(id, "selectedMembersForDateRange", selection.hostCodes);
    events.fireEvent("dateselection", this.widget);
  }

  async #confirmBandRemoval({ id }: PlotBand): Promise<void> {
    const range = this.#host.dateRanges.forWidget(this.widget.id).find((one) => one.id === id);
    if (!range || !this.canSelectByDrag) return;
    const { messages, texts, events } = this.#host;
    const title = `${range.xMinDate}-${range.xMaxDate}`;
    if (!(await messages.confirm(title, texts.REMOVE_SELECTED_PLOT_BAND))) return;
    this.#host.dateRanges.remove(range.id);
    if (this.#host.dateRanges.forWidget(this.widget.id).length === 0) {
      const { parameters } = this.#host;
      parameters.updateWidgetParameter(this.widget.id, "selectedMembersForDateRange", null);
    }
    events.fireEvent("dateselection", this.widget);
  }

  /**
   * Pulls this slice out of the pie, and pushes back any other. If the slice was already pulled out, pushes
   * it back.
   */
  #toggleExplodedSlice(slice: number): void {
    const isOut = findExplodedSlice(this.#withExplodedSlice(this.chartOptions)) === slice;
    this.#explodedSlice.value = isOut ? null : slice;
  }

  #withExplodedSlice(options: WidgetChart): WidgetChart {
    const { value: slice } = this.#explodedSlice;
    return slice === undefined ? options : explodeSlice(options, slice);
  }

  #markSelectedDates(options: WidgetChart): WidgetChart {
    const ranges = this.#host.dateRanges.forWidget(this.widget.id);
    if (ranges.length === 0) return options;
    const bands = ranges.map(({ id, min, max }) => ({
      id,
      from: min,
      to: max,
      color: theme.selection,
      zIndex: 3,
      isTappable: true,
    }));
    return withBands(options, bands);
  }

  /**
   * Marks the member whose panel is open. The mark is as high as the chart, because the panel covers much of
   * a phone's screen.
   */
  #markTappedMember(chart: WidgetChart): WidgetChart {
    if (!this.memberWithOpenPanel || this.#tapped?.member !== this.memberWithOpenPanel)
      return chart;
    // A band could contain several points of a scattergram. Two crossing lines mark exactly one.
    const mark = this.kind === chartKinds.scattergram ? withCrosshair : withHighlightBand;
    return mark(chart, this.#tapped.target);
  }

  /** Highlights the names of pinned members, and of the member that a search has found. */
  #highlightPinnedMembers(chart: WidgetChart): WidgetChart {
    const { widgetInfo, widget } = this;
    const hostCodes = pinnedMembersOf(widget, this.#host.parameters);
    const [first, ...others] = chart.xAxis ?? [];
    // If a search has found a group, the server's index is that of its first member, which must not be
    // highlighted.
    const focus = first?.groupedCategories ? undefined : readFocusedMemberIndex(widgetInfo.paging);
    if ((hostCodes.length === 0 && focus === undefined) || !first?.categories) return chart;
    const pinnedMembers = [...first.categories.keys()].filter(
      (index) =>
        index === focus ||
        hostCodes.includes(getAxisMember({ chart, widget, index })?.hostCode ?? ""),
    );
    return { ...chart, xAxis: [{ ...first, pinnedMembers }, ...others] };
  }

  /**
   * Returns the colours of the selected palette. If the server has no palettes, they come from its style
   * settings.
   */
  #getPaletteColors(paletteId: unknown): readonly string[] {
    const { colorPalettes: palettes, seriesColors } = this.#host;
    const palette =
      palettes.find((one) => one.paletteId === readTextOrNumber(paletteId)) ?? palettes[0];
    const colors = palette?.colors.length ? palette.colors : seriesColors;
    return colors?.length ? colors : defaultColors;
  }
}
