import { type Company, makeCompany } from "../../../../sample-server/company/company.ts";
import type { DataWidget } from "../../../../sample-server/widgets/definition.ts";
import {
  describeDataWidget,
  describeExpandedRows,
} from "../../../../sample-server/widgets/WidgetAnswer.ts";
import type { JsonObject } from "../../../shared/core/json.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import type { RequestFields } from "../../connection/Connection.ts";
import { createSampleHost } from "../../widgets/createSampleHost.ts";
import { createWidget, mergeAnswer } from "../../widgets/mergeAnswer.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { WidgetHost } from "../../widgets/WidgetHost.ts";
import type { WidgetParameter, WidgetParameters } from "../../widgets/WidgetParameters.ts";

type Flags = Readonly<Record<string, boolean>>;

const DEFAULT_FEATURES: Flags = {
  gridExpansion: true,
  rowTotalsSeparate: true,
  lazyLoading: true,
  drillIntoSelected: true,
};

/** A grid widget with figures of the sample company, for the gallery and for tests. */
export class SampleGrid {
  readonly #definition: DataWidget;
  readonly #features: Flags;
  readonly #company: Company;
  readonly widget: Widget;
  readonly host: WidgetHost;
  /** All requests so far, each with the widget's parameters at that time. */
  readonly requests: { readonly fields: RequestFields; readonly parameter: JsonObject }[] = [];
  /** Set this to simulate a server that doesn't answer. */
  isUnreachable = false;
  /** Set this to simulate an answer without the widget's data. */
  sendsNoData = false;
  /** The parameters that were last stored in the browser's history. */
  parametersInHistory: readonly WidgetParameter[] = [];

  constructor(
    texts: Texts,
    definition: Omit<DataWidget, "id">,
    { flags = {}, company = makeCompany() }: { flags?: Flags; company?: Company } = {},
  ) {
    this.#definition = { mode: "grid", ...definition, id: 1 };
    this.#features = { ...DEFAULT_FEATURES, ...flags };
    this.#company = company;
    this.host = createSampleHost(texts, this.#features, {
      update: this.#update,
      saveToHistory: () => {
        this.parametersInHistory = this.parameters.toList();
      },
    });
    this.widget = createWidget(this.#createAnswer({}, {}), this.parameters);
  }

  get parameters(): WidgetParameters {
    return this.host.parameters;
  }

  readonly #update: WidgetHost["update"] = async (widget, update = {}) => {
    const { fields = {}, mergeOptions } = update;
    const change = this.parameters.beginChange(widget.id, update);
    const sent = fields.widgets ?? encodeURIComponent(JSON.stringify(this.parameters.toList()));
    const entries: WidgetParameter[] = JSON.parse(decodeURIComponent(String(sent)));
    const parameter = { ...entries.find(({ id }) => id === widget.id) };
    this.requests.push({ fields, parameter });
    await Promise.resolve();
    if (this.isUnreachable) change.revert();
    else {
      change.commit();
      mergeAnswer(widget, this.#createAnswer(fields, parameter), this.parameters, mergeOptions);
    }
    return !this.isUnreachable;
  };

  #createAnswer({ isExpansion }: RequestFields, parameter: JsonObject): JsonObject {
    if (this.sendsNoData) return { id: 1 };
    const surroundings = { company: this.#company, features: this.#features, filters: [] };
    return (isExpansion ? describeExpandedRows : describeDataWidget)(
      this.#definition,
      parameter,
      surroundings,
    );
  }
}
