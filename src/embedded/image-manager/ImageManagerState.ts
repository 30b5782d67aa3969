import { toObject } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import {
  readId,
  readList,
  readLooseObject,
  readText,
  readTextOrNumber,
} from "../../shared/core/readers.ts";
import {
  addNode,
  type FolderPath,
  type ItemPath,
  pathTo,
  removeNodes,
} from "../controls/folders/tree.ts";
import type { WidgetId } from "../host/HostApi.ts";
import { addressOf, request, throwRefusal } from "../host/request.ts";
import { EMPTY_TREE, type ImageNode, readNode, readTree } from "./imageNodes.ts";

interface NodeLocation {
  readonly path: FolderPath;
  readonly name: string;
}

/** Moves or renames the image `from`, or gives an upload its final name. */
export interface Move {
  readonly from?: NodeLocation;
  readonly uploadId?: WidgetId | undefined;
  readonly to: NodeLocation;
}

/** An upload whose name is already used. The server stores it until it is renamed or deleted. */
export interface WaitingUpload extends NodeLocation {
  readonly id?: WidgetId;
  /** All other fields from the server, for the page's own dialog. */
  readonly [field: string]: unknown;
}

/** The result of an upload: the path of the new image, or the upload that needs another name. */
type UploadResult = { readonly path: ItemPath } | { readonly waiting: WaitingUpload };

const libraryAddress = (...path: readonly WidgetId[]) =>
  addressOf("api", "media", "images", ...path);

/** The server's library of images. If the server refuses a change, the promise rejects with the reason. */
export class ImageManagerState {
  imageTree = EMPTY_TREE;

  constructor() {
    observeFields(this);
  }

  async fetchImages(signal?: AbortSignal): Promise<void> {
    this.imageTree = readTree(await request(libraryAddress(), { signal }));
  }

  async deleteNodes(paths: readonly ItemPath[]): Promise<void> {
    const answer = await request(libraryAddress(), {
      method: "DELETE",
      body: paths.map(toLocation),
    });
    if (answer !== true) throwRefusalOf(answer);
    this.imageTree = removeNodes(this.imageTree, paths);
  }

  async uploadImage(file: File, folder: FolderPath, signal?: AbortSignal): Promise<UploadResult> {
    const body = new FormData();
    body.set("file", file);
    body.set("path", folder.join("/"));
    const answer = toObject(await request(libraryAddress(), { method: "POST", body, signal }));
    if (answer.alreadyExists === true) {
      return { waiting: { path: folder, name: file.name, ...readUpload(answer.imageNode) } };
    }
    return { path: this.addCreatedNode(answer) };
  }

  /** Returns one answer for each move. Some of them may be refusals. */
  async moveImages(moves: readonly Move[]): Promise<readonly object[]> {
    const answers = readAnswers(
      await request(libraryAddress("move"), { method: "POST", body: moves }),
    );
    if (!answers) return throwRefusal(undefined);
    for (const [index, answer] of answers.entries()) {
      if (answer.success !== true) continue;
      const { from } = moves[index] ?? {};
      if (from) this.imageTree = removeNodes(this.imageTree, [[...from.path, from.name]]);
      this.addCreatedNode(answer);
    }
    return answers;
  }

  async cleanUpCancelledImageUpload(id: WidgetId): Promise<void> {
    const answer = await request(libraryAddress("tmp", id), { method: "DELETE" });
    if (answer !== true) throwRefusalOf(answer);
  }

  async createDirectory(location: NodeLocation): Promise<void> {
    this.addCreatedNode(
      await request(libraryAddress("directory"), { method: "POST", body: location }),
    );
  }

  /** Adds a node that the server has created, and returns its path. */
  addCreatedNode(answer: unknown): ItemPath {
    const { success, imageNode } = toObject(answer);
    if (success !== true) throwRefusalOf(answer);
    const node: ImageNode = readNode(imageNode);
    this.imageTree = addNode(this.imageTree, node);
    return pathTo(node);
  }
}

const readAnswers = readList(toObject);
const readUpload = readLooseObject<Partial<WaitingUpload>>({
  id: readId,
  path: readList(readTextOrNumber),
  name: readTextOrNumber,
});

function toLocation(path: ItemPath): NodeLocation {
  return { path: path.slice(0, -1), name: path.at(-1) ?? "" };
}

function throwRefusalOf(answer: unknown): never {
  throwRefusal(readText(toObject(answer).message));
}
