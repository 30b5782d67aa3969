import { toObject } from "../../../shared/core/json.ts";
import { removeInvisibleCharacters } from "../../../shared/core/normalizeForSearch.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readText } from "../../../shared/core/readers.ts";
import { throwRefusal } from "../../host/request.ts";
import { Exchange } from "../../window/Exchange.ts";
import { ImageManagerState, type WaitingUpload } from "../ImageManagerState.ts";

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
  readonly exchange = new Exchange();
  readonly #upload: WaitingUpload;
  readonly #onRenamed: OnRenamed;
  #hasLeft = false;
  #hasAnswered = false;

  constructor(upload: WaitingUpload, onRenamed: OnRenamed) {
    this.#upload = upload;
    this.#onRenamed = onRenamed;
    this.name = upload.name;
    observeFields(this);
  }

  get canSave(): boolean {
    return this.#typedName !== "" && this.#typedName !== this.#upload.name;
  }

  get #typedName(): string {
    return removeInvisibleCharacters(this.name).trim();
  }

  setName(name: string): void {
    this.name = name;
  }

  async rename(): Promise<boolean> {
    const { id: uploadId, path } = this.#upload;
    const isDone = await this.exchange.save(async () => {
      const move = { uploadId, to: { path, name: this.#typedName } };
      const [answer = {}] = await new ImageManagerState().moveImages([move]);
      const { success, message } = toObject(answer);
      if (success !== true) throwRefusal(readText(message));
      this.#reportResult(answer);
    });
    if (!isDone && this.#hasLeft) this.leave();
    return isDone;
  }

  /** Cancels the upload. If the server is already renaming it, the server's answer decides. */
  leave(): void {
    this.#hasLeft = true;
    if (!this.exchange.isLoading) this.#reportResult({ success: false, isCancelled: true });
  }

  #reportResult(answer: RenameAnswer): void {
    if (this.#hasAnswered) return;
    this.#hasAnswered = true;
    this.#onRenamed([answer]);
  }
}
