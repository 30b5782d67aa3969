import { type Company, makeCompany } from "../../../sample-server/company/company.ts";
import { expandWidget, loadWidget } from "../../../sample-server/widgets/answer.ts";
import type { DataWidget } from "../../../sample-server/widgets/definition.ts";
import type { RequestFields } from "../../connection/Connection.ts";
import { Features } from "../../connection/Features.ts";
import { User } from "../../connection/User.ts";
import { Events } from "../../core/Events.ts";
import type { Texts } from "../../text/texts.ts";
import { Messages } from "../../ui/Messages.ts";
import { createWidget, mergeAnswer } from "../../widgets/mergeAnswer.ts";
import type { JsonObject, Widget } from "../../widgets/Widget.ts";
import type { WidgetEvents, WidgetHost } from "../../widgets/WidgetHost.ts";
import { type WidgetParameter, WidgetParameters } from "../../widgets/WidgetParameters.ts";

type Flags = Readonly<Record<string, boolean>>;

const MODERN: Flags = {
  gridExpansion: true,
  rowTotalsSeparate: true,
  lazyLoading: true,
  drillIntoSelected: true,
};

/** A grid of the sample company's figures on a dashboard of its own, for the gallery and for tests. */
export class SampleGrid implements WidgetHost {
  readonly #definition: DataWidget;
  readonly #flags: Flags;
  readonly #company: Company;
  readonly widget: Widget;
  readonly texts: Texts;
  readonly messages: Messages;
  readonly features = new Features();
  readonly user = new User();
  readonly baseUrl = "";
  readonly parameters = new WidgetParameters();
  readonly events = new Events<WidgetEvents>();
  readonly closed = new AbortController().signal;
  /** What was asked of the server: the request's own fields, and the widget's parameters with it. */
  readonly requests: { readonly fields: RequestFields; readonly parameter: JsonObject }[] = [];
  /** The server does not answer. */
  isDark = false;

  constructor(
    texts: Texts,
    definition: Omit<DataWidget, "id">,
    { flags = {}, company = makeCompany() }: { flags?: Flags; company?: Company } = {},
  ) {
    this.texts = texts;
    this.messages = new Messages(() => texts);
    this.#definition = { mode: "grid", ...definition, id: 1 };
    this.#flags = { ...MODERN, ...flags };
    this.#company = company;
    this.features.setFeatureMap(this.#flags, undefined);
    this.widget = createWidget(this.#answer({}, {}), this.parameters);
  }

  async request(_widget: Widget, fields: RequestFields = {}): Promise<JsonObject | undefined> {
    const sent = fields.widgets ?? encodeURIComponent(JSON.stringify(this.parameters.toList()));
    const entries: WidgetParameter[] = JSON.parse(decodeURIComponent(String(sent)));
    const parameter = entries.find(({ id }) => id === this.widget.id) ?? {};
    this.requests.push({ fields, parameter });
    await Promise.resolve();
    return this.isDark ? undefined : this.#answer(fields, parameter);
  }

  merge(widget: Widget, answer: JsonObject, options = {}): void {
    mergeAnswer(widget, answer, this.parameters, options);
  }

  #answer({ isExpansion }: RequestFields, parameter: JsonObject): JsonObject {
    const surroundings = { company: this.#company, features: this.#flags, filters: [] };
    return (isExpansion ? expandWidget : loadWidget)(this.#definition, parameter, surroundings);
  }
}
