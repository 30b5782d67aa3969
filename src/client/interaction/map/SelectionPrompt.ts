import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import { log } from "../../../shared/core/log.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import {
  readAmount,
  readFlag,
  readJsonObject,
  readList,
  readObject,
  readText,
} from "../../../shared/core/readers.ts";
import { Panel, type PanelPage } from "../../../shared/ui/panel/Panel.ts";
import type { App } from "../../app/App.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import { GeoContent } from "../../geo-widgets/GeoContent.ts";
import type { MapLayerConfig } from "../../maps/MapLayerConfig.ts";
import type { Filter } from "../../widgets/Filter.ts";
import { keyTextOf } from "../../widgets/keyDimension.ts";
import type { MapSelection, MarkedPlace } from "../../widgets/MapSelection.ts";
import type { Widget } from "../../widgets/Widget.ts";
import { drillIntoArea, filterByArea } from "../drill/areaSteps.ts";

/** Members of one kind that lie in the marked part of a map. */
export interface MapSelectionFilter {
  readonly name?: string;
  readonly memberCount?: number;
  readonly members?: readonly { readonly name?: string }[];
  /** Set where the row stands for a collection of members. */
  readonly collection?: JsonObject;
  readonly collectionName?: string;
  readonly isDrillable?: boolean;
  readonly keyId?: number;
  readonly dimId?: number;
}

const readRows = readList(
  readObject<MapSelectionFilter>({
    name: readText,
    memberCount: readAmount,
    members: readList(readObject<{ name?: string }>({ name: readText })),
    collection: readJsonObject,
    collectionName: readText,
    isDrillable: readFlag,
    keyId: readAmount,
    dimId: readAmount,
  }),
);

/** What can be done with the members of a row, and the step that repeats it. */
const ACTIONS = {
  filter: { subAction: "filterselection", describeStep: filterByArea },
  drill: { subAction: "drillselection", describeStep: drillIntoArea },
} as const;

/** Asks what is to become of the part of a map that was marked. */
export class SelectionPrompt implements PanelPage {
  readonly name = "selectionprompt";
  readonly panel = new Panel(this);
  readonly widget: Widget;
  readonly anchor: MarkedPlace;
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #selection: MapSelection;
  rows: readonly MapSelectionFilter[] = [];

  constructor(
    app: App,
    dashboard: Dashboard,
    widget: Widget,
    selection: MapSelection,
    anchor: MarkedPlace,
  ) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.#selection = selection;
    this.widget = widget;
    this.anchor = anchor;
    observeFields(this);
  }

  /** Asks the server what lies there. False if there is nothing to show, as the user then knows. */
  async load(): Promise<boolean> {
    const fields = { widgetId: this.widget.id, subAction: "getselectioninfo", ...this.#area };
    const answer = await this.#dashboard.ask(fields);
    // Meanwhile, the user may have marked something else.
    if (this.#content.selection !== this.#selection) return false;
    if (!answer.ok) {
      this.#content.endSelection();
      this.#app.connection.showFailure(answer);
      return false;
    }
    this.rows = readRows(toObject(answer.data).filters) ?? [];
    return true;
  }

  /** Keeps the place marked until the returned function is called. */
  mark(): () => void {
    this.#content.selection = this.#selection;
    return this.#content.endSelection;
  }

  /** The prompt stays open if the server refuses. */
  async perform(action: keyof typeof ACTIONS, row: MapSelectionFilter): Promise<void> {
    const { subAction, describeStep } = ACTIONS[action];
    const { widget } = this;
    const { filters } = widget;
    const fields = {
      subAction,
      ...this.#area,
      filterKeyDimension: `${row.keyId} ${row.dimId ?? -1}`,
    };
    const chosenAnew = action === "filter" ? this.#findFilters(row) : [];
    if (!(await this.#dashboard.update(widget, { fields, chosenAnew }))) return;
    this.panel.close();
    // Only new filters tell of the members that the server has found.
    const step = widget.filters !== filters && describeStep(widget.filters ?? [], row);
    if (step) this.#dashboard.parameters.applyDownlevel(widget.id, step);
    else log.warn(`No filter came back for the ${action} by a part of a map`);
    this.#dashboard.remember();
  }

  /** Those of the dashboard that choose among such members. */
  #findFilters(row: MapSelectionFilter): readonly Filter[] {
    return this.#dashboard.filters.filter(
      ({ collection, isOfMembers, keyDimension }) =>
        isOfMembers && !collection && keyDimension === keyTextOf(row),
    );
  }

  get #content(): GeoContent {
    return this.#dashboard.contentOf(this.widget, GeoContent);
  }

  get #area() {
    return {
      featureCollection: JSON.stringify(this.#selection),
      byTables: JSON.stringify(this.#content.layers.flatMap(describeTable)),
    };
  }
}

/** Where the members of a layer are found; nothing for one without members. */
function describeTable({ geoInfo, keyDim }: MapLayerConfig) {
  if (!keyDim) return [];
  const parameters = toObject(geoInfo?.parameterInfo?.viewParameters);
  return {
    keyDim,
    layerType: geoInfo?.layerType,
    tableName: parameters.dataTable,
    geoTable: parameters.geoServerTable,
    geoColumn: parameters.geoServerTableColumn,
  };
}
