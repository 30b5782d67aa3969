import { makeAutoObservable, observableRef } from "mobx";
import type { App } from "../../app/App.ts";
import { addressBelow } from "../../connection/addresses.ts";
import { isSafeLink } from "../../core/links.ts";
import { readFlag, readList, readObject, readText, readWord } from "../../core/readers.ts";

interface Resource {
  /** Its place in the server's list: nothing else tells two of them apart for sure. */
  readonly id: number;
  readonly title: string;
  readonly description: string;
  readonly fileType: string;
  readonly address: string;
}

interface SentResource {
  readonly title?: string;
  readonly description?: string;
  readonly fileType?: string;
  readonly name?: string;
  readonly isFile?: boolean;
}

const readSent = readObject<{
  readonly description: string;
  readonly resources: readonly SentResource[];
}>({
  description: readText,
  resources: readList(
    readObject<SentResource>({
      title: readWord,
      description: readText,
      fileType: readText,
      name: readWord,
      isFile: readFlag,
    }),
  ),
});

/** What the company tells all users on their first page. */
export class GeneralInformation {
  readonly #app: App;
  /** Rich text. */
  description = "";
  /** Those that can be opened without harm. */
  resources: readonly Resource[] = [];

  constructor(app: App) {
    this.#app = app;
    makeAutoObservable(this, { resources: observableRef }, { autoBind: true });
  }

  get isAllowed(): boolean {
    return this.#app.features.hasRight("viewGeneralInfoPanel");
  }

  async load(): Promise<void> {
    if (!this.isAllowed) return;
    const answer = await this.#app.dashboards.ask(
      { resource: "kman", infoType: "general" },
      { mask: false, disallowReconnect: true, isQuiet: true },
    );
    if (!answer.ok && answer.reason === "replaced") return;
    const { description = "", resources = [] } = (answer.ok && readSent(answer.data)) || {};
    this.description = description;
    this.resources = resources
      .map((sent, index) => this.#read(sent, index))
      .filter(({ address }) => isSafeLink(address));
  }

  /** Opens a resource outside of the client. */
  open({ address }: Resource): void {
    this.#app.device.openLink(address);
  }

  #read({ title, description, fileType, name = "", isFile }: SentResource, id: number): Resource {
    return {
      id,
      title: title ?? name,
      description: description ?? "",
      fileType: fileType ?? "",
      address: isFile ? addressBelow(this.#app.connection.baseUrl, name) : completeLink(name),
    };
  }
}

/** People write web addresses without a scheme; a number after the colon is a port. */
function completeLink(link: string): string {
  const address = link.trim();
  return /^[a-z][a-z\d+.-]*:(?!\d)/i.test(address) ? address : `http://${address}`;
}
