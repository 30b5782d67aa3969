import { type Company, makeCompany } from "../../../../sample-server/company/company.ts";
import { expandWidget, loadWidget } from "../../../../sample-server/widgets/answer.ts";
import type { DataWidget } from "../../../../sample-server/widgets/definition.ts";
import type { JsonObject } from "../../../shared/core/json.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import type { RequestFields } from "../../connection/Connection.ts";
import { createWidget, mergeAnswer } from "../../widgets/mergeAnswer.ts";
import { sampleHost } from "../../widgets/sampleHost.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { WidgetHost } from "../../widgets/WidgetHost.ts";
import type { WidgetParameter, WidgetParameters } from "../../widgets/WidgetParameters.ts";

type Flags = Readonly<Record<string, boolean>>;

const MODERN: Flags = {
  gridExpansion: true,
  rowTotalsSeparate: true,
  lazyLoading: true,
  drillIntoSelected: true,
};

/** A grid widget with figures of the sample company, for the gallery and for tests. */
export class SampleGrid {
  readonly #definition: DataWidget;
  readonly #flags: Flags;
  readonly #company: Company;
  readonly widget: Widget;
  readonly host: WidgetHost;
  /** All requests so far, each with the widget's parameters at that time. */
  readonly requests: { readonly fields: RequestFields; readonly parameter: JsonObject }[] = [];
  /** The server doesn't answer. */
  isDark = false;
  /** The server answers, but sends no data of the widget. */
  isMute = false;
  /** The parameters that were last stored in the browser's history. */
  remembered: readonly WidgetParameter[] = [];

  constructor(
    texts: Texts,
    definition: Omit<DataWidget, "id">,
    { flags = {}, company = makeCompany() }: { flags?: Flags; company?: Company } = {},
  ) {
    this.#definition = { mode: "grid", ...definition, id: 1 };
    this.#flags = { ...MODERN, ...flags };
    this.#company = company;
    this.host = sampleHost(texts, this.#flags, {
      update: this.#update,
      saveToHistory: () => {
        this.remembered = this.parameters.toList();
      },
    });
    this.widget = createWidget(this.#answer({}, {}), this.parameters);
  }

  get parameters(): WidgetParameters {
    return this.host.parameters;
  }

  readonly #update: WidgetHost["update"] = async (widget, update = {}) => {
    const { fields = {}, merge } = update;
    const change = this.parameters.beginChange(widget.id, update);
    const sent = fields.widgets ?? encodeURIComponent(JSON.stringify(this.parameters.toList()));
    const entries: WidgetParameter[] = JSON.parse(decodeURIComponent(String(sent)));
    const parameter = { ...entries.find(({ id }) => id === widget.id) };
    this.requests.push({ fields, parameter });
    await Promise.resolve();
    if (this.isDark) change.revert();
    else {
      change.commit();
      mergeAnswer(widget, this.#answer(fields, parameter), this.parameters, merge);
    }
    return !this.isDark;
  };

  #answer({ isExpansion }: RequestFields, parameter: JsonObject): JsonObject {
    if (this.isMute) return { id: 1 };
    const surroundings = { company: this.#company, features: this.#flags, filters: [] };
    return (isExpansion ? expandWidget : loadWidget)(this.#definition, parameter, surroundings);
  }
}
