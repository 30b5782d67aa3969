import { toObject } from "../../../shared/core/json.ts";
import { LatestRequest } from "../../../shared/core/LatestRequest.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readList, readText } from "../../../shared/core/readers.ts";
import type { App } from "../../app/App.ts";
import { isCancelled } from "../../connection/Failure.ts";
import { createResourceReader, type Resource } from "../../knowledge/items.ts";

/** The company's news and links on the home page. They are the same for all users. */
export class GeneralInformation {
  readonly #app: App;
  readonly #latestRequest = new LatestRequest();
  /** Rich text. */
  description = "";
  resources: readonly Resource[] = [];
  /**
   * Whether to load the information again, because the last request has failed or there may be something new.
   */
  isOutdated = false;

  constructor(app: App) {
    this.#app = app;
    observeFields(this);
  }

  get canUserView(): boolean {
    return this.#app.features.hasRight("viewGeneralInfoPanel");
  }

  /**
   * A mask shows `maskText` until the information has loaded. Without this text, it loads in the background.
   */
  async load(maskText: string | false = false): Promise<void> {
    if (!this.canUserView) return;
    const answer = await this.#app.dashboards.requestData(
      { resource: "kman", infoType: "general" },
      {
        mask: maskText,
        signal: this.#latestRequest.nextSignal(),
        skipsSessionCheck: true,
        isRepeatable: true,
      },
    );
    if (!answer.ok && answer.reason === "replaced") return;
    this.isOutdated = !answer.ok;
    // If the user has requested new information and this fails, clear the old one. Otherwise, the user would
    // think that it is up to date.
    if (!answer.ok && (maskText === false || isCancelled(answer))) return;
    const { description, resources } = toObject(answer.ok ? answer.data : undefined);
    this.description = readText(description) ?? "";
    this.resources = readList(createResourceReader(this.#app.connection.baseUrl))(resources) ?? [];
  }

  openResource({ address }: Resource): void {
    this.#app.device.openLink(address);
  }
}
