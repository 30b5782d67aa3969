import { toObject } from "../../../shared/core/json.ts";
import { removeInvisibleCharacters } from "../../../shared/core/normalizeForSearch.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readText } from "../../../shared/core/readers.ts";
import { throwRefusal } from "../../host/request.ts";
import { DialogExchange } from "../../window/DialogExchange.ts";
import { type ConflictingUpload, ServerImageLibrary } from "../ServerImageLibrary.ts";

/** The new image, or the reason why the upload has no new name. */
export interface RenameAnswer {
  readonly success?: boolean;
  readonly imageNode?: object;
  readonly message?: string;
  readonly isCancelled?: boolean;
}

export type OnRenamed = (answers: readonly RenameAnswer[]) => void;

/** Gives an upload another name. `onRenamed` is called once, with the result. */
export class ImageRename {
  name: string;
  readonly exchange = new DialogExchange();
  readonly #upload: ConflictingUpload;
  readonly #onRenamed: OnRenamed;
  #isCancelled = false;
  #isResultReported = false;

  constructor(upload: ConflictingUpload, onRenamed: OnRenamed) {
    this.#upload = upload;
    this.#onRenamed = onRenamed;
    this.name = upload.name;
    observeFields(this);
  }

  get canSave(): boolean {
    return this.#normalizedName !== "" && this.#normalizedName !== this.#upload.name;
  }

  get #normalizedName(): string {
    return removeInvisibleCharacters(this.name).trim();
  }

  setName(name: string): void {
    this.name = name;
  }

  async rename(): Promise<boolean> {
    const { id: uploadId, path } = this.#upload;
    const isDone = await this.exchange.save(async () => {
      const move = { uploadId, to: { path, name: this.#normalizedName } };
      const [answer = {}] = await new ServerImageLibrary().moveImages([move]);
      const { success, message } = toObject(answer);
      if (success !== true) throwRefusal(readText(message));
      this.#reportResult(answer);
    });
    if (!isDone && this.#isCancelled) this.cancel();
    return isDone;
  }

  /**
   * Cancels the upload. If the server is already renaming it, `onRenamed` gets the server's answer instead.
   */
  cancel(): void {
    this.#isCancelled = true;
    if (!this.exchange.isLoading) this.#reportResult({ success: false, isCancelled: true });
  }

  #reportResult(answer: RenameAnswer): void {
    if (this.#isResultReported) return;
    this.#isResultReported = true;
    this.#onRenamed([answer]);
  }
}
