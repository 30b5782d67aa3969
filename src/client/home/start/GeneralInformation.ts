import { toObject } from "../../../shared/core/json.ts";
import { Latest } from "../../../shared/core/Latest.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readList, readText } from "../../../shared/core/readers.ts";
import type { App } from "../../app/App.ts";
import { isGivenUp } from "../../connection/Failure.ts";
import { type Resource, readResource } from "../../knowledge/items.ts";

/** What the company tells all users on their first page. */
export class GeneralInformation {
  readonly #app: App;
  readonly #asking = new Latest();
  /** Rich text. */
  description = "";
  resources: readonly Resource[] = [];
  /** It could not be fetched, or there may be other news by now. */
  isOutdated = false;

  constructor(app: App) {
    this.#app = app;
    observeFields(this);
  }

  get isAllowed(): boolean {
    return this.#app.features.hasRight("viewGeneralInfoPanel");
  }

  /** Without a mask, it goes on behind the page. */
  async load(mask: string | false = false): Promise<void> {
    if (!this.isAllowed) return;
    const answer = await this.#app.dashboards.ask(
      { resource: "kman", infoType: "general" },
      {
        mask,
        signal: this.#asking.next(),
        disallowReconnect: true,
        isRepeatable: true,
      },
    );
    if (!answer.ok && answer.reason === "replaced") return;
    this.isOutdated = !answer.ok;
    // Whoever has not asked for newer ones, or has stopped waiting for them, goes on reading these. To who
    // has asked, they would pass for the newest.
    if (!answer.ok && (mask === false || isGivenUp(answer))) return;
    const { description, resources } = toObject(answer.ok ? answer.data : undefined);
    this.description = readText(description) ?? "";
    this.resources = readList(readResource(this.#app.connection.baseUrl))(resources) ?? [];
  }

  /** Opens a resource outside of the client. */
  open({ address }: Resource): void {
    this.#app.device.openLink(address);
  }
}
