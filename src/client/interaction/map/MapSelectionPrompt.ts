import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import { log } from "../../../shared/core/log.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import {
  readBoolean,
  readJsonObject,
  readList,
  readNumber,
  readObject,
  readText,
} from "../../../shared/core/readers.ts";
import { Panel, type PanelPage } from "../../../shared/ui/panel/Panel.ts";
import type { App } from "../../app/App.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import { GeoContent } from "../../geo-widgets/GeoContent.ts";
import type { MapLayerConfig } from "../../maps/MapLayerConfig.ts";
import type { Filter } from "../../widgets/Filter.ts";
import { keyDimensionIdOf } from "../../widgets/keyDimension.ts";
import type { MapAnchor, MapSelection } from "../../widgets/MapSelection.ts";
import type { Widget } from "../../widgets/Widget.ts";
import { createAreaDrillStep, createAreaFilterStep } from "../drill/areaSteps.ts";

/** The members of one key or dimension in the selected area of a map. */
export interface MapSelectionRow {
  readonly name?: string;
  readonly memberCount?: number;
  readonly members?: readonly { readonly name?: string }[];
  /** Set if the row stands for a saved collection, and not for single members. */
  readonly collection?: JsonObject;
  readonly collectionName?: string;
  readonly isDrillable?: boolean;
  readonly keyId?: number;
  readonly dimId?: number;
}

const readSelectionRows = readList(
  readObject<MapSelectionRow>({
    name: readText,
    memberCount: readNumber,
    members: readList(readObject<{ name?: string }>({ name: readText })),
    collection: readJsonObject,
    collectionName: readText,
    isDrillable: readBoolean,
    keyId: readNumber,
    dimId: readNumber,
  }),
);

/**
 * What the user can do with the members in the selected area of a map. `createStep` returns the step with
 * which later requests repeat this.
 */
const ACTIONS = {
  filter: { subAction: "filterselection", createStep: createAreaFilterStep },
  drill: { subAction: "drillselection", createStep: createAreaDrillStep },
} as const;

/**
 * The card that shows the members in the selected area of a map. The user can filter by them, or drill into
 * them.
 */
export class MapSelectionPrompt implements PanelPage {
  readonly name = "selectionprompt";
  readonly panel = new Panel(this);
  readonly widget: Widget;
  readonly anchor: MapAnchor;
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #selection: MapSelection;
  rows: readonly MapSelectionRow[] = [];

  constructor(
    app: App,
    dashboard: Dashboard,
    widget: Widget,
    selection: MapSelection,
    anchor: MapAnchor,
  ) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.#selection = selection;
    this.widget = widget;
    this.anchor = anchor;
    observeFields(this);
  }

  /**
   * Loads the members in the selected area. Returns false if this fails, or if the user has selected another
   * area during the request.
   */
  async loadAreaMembers(): Promise<boolean> {
    const fields = {
      widgetId: this.widget.id,
      subAction: "getselectioninfo",
      ...this.#areaRequestFields,
    };
    const answer = await this.#dashboard.requestData(fields);
    if (this.#geoContent.selection !== this.#selection) return false;
    if (!answer.ok) {
      this.#geoContent.endSelecting();
      this.#app.connection.showFailure(answer);
      return false;
    }
    this.rows = readSelectionRows(toObject(answer.data).filters) ?? [];
    return true;
  }

  /** Keeps the area on the map selected until the returned function is called. */
  keepAreaSelected(): () => void {
    this.#geoContent.selection = this.#selection;
    return this.#geoContent.endSelecting;
  }

  /**
   * Filters by the members in a row, or drills into them. The card closes, unless the server refuses this.
   */
  async filterOrDrill(action: keyof typeof ACTIONS, row: MapSelectionRow): Promise<void> {
    const { subAction, createStep } = ACTIONS[action];
    const { widget } = this;
    const { filters } = widget;
    const fields = {
      subAction,
      ...this.#areaRequestFields,
      filterKeyDimension: `${row.keyId} ${row.dimId ?? -1}`,
    };
    const filtersChosenByServer = action === "filter" ? this.#findFiltersFor(row) : [];
    if (!(await this.#dashboard.update(widget, { fields, filtersChosenByServer }))) return;
    this.panel.close();
    // The step needs the members in the area. Only the server knows them, and has sent them in the widget's
    // new filters.
    const step = widget.filters !== filters && createStep(widget.filters ?? [], row);
    if (step) this.#dashboard.parameters.addDrillStep(widget.id, step);
    else log.warn(`No filter came back for the ${action} by a part of a map`);
    this.#dashboard.saveToHistory();
  }

  /** Returns the dashboard's filters for the same key and dimension as this row. */
  #findFiltersFor(row: MapSelectionRow): readonly Filter[] {
    return this.#dashboard.filters.filter(
      ({ collection, isMemberFilter, keyDimensionId }) =>
        isMemberFilter && !collection && keyDimensionId === keyDimensionIdOf(row),
    );
  }

  get #geoContent(): GeoContent {
    return this.#dashboard.contentOf(this.widget, GeoContent);
  }

  get #areaRequestFields() {
    return {
      featureCollection: JSON.stringify(this.#selection),
      byTables: JSON.stringify(this.#geoContent.layers.flatMap(createTableField)),
    };
  }
}

/**
 * Returns the table in which the server finds the members of a map layer. Returns an empty list for a layer
 * without members.
 */
function createTableField({ geoInfo, keyDim }: MapLayerConfig) {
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
