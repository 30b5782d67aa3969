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
  getNodePath,
  type ItemPath,
  removeNodes,
} from "../controls/folders/tree.ts";
import type { WidgetId } from "../host/HostApi.ts";
import { buildServerAddress, request, throwRefusal } from "../host/request.ts";
import { EMPTY_TREE, type ImageNode, readImageNode, readImageTree } from "./imageNodes.ts";

interface NodeLocation {
  readonly path: FolderPath;
  readonly name: string;
}

/** Moves or renames the image `from`, or gives an upload its final name. */
export interface ImageMove {
  readonly from?: NodeLocation;
  readonly uploadId?: WidgetId | undefined;
  readonly to: NodeLocation;
}

/** An upload whose name is already used. The server stores it until it is renamed or deleted. */
export interface ConflictingUpload extends NodeLocation {
  readonly id?: WidgetId;
  /** All other fields from the server. The page's dialog for another name may need them. */
  readonly [field: string]: unknown;
}

/** The result of an upload: the path of the new image, or the upload that needs another name. */
type UploadResult = { readonly path: ItemPath } | { readonly conflictingUpload: ConflictingUpload };

const libraryAddress = (...path: readonly WidgetId[]) =>
  buildServerAddress("api", "media", "images", ...path);

/** The server's library of images. If the server refuses a change, the promise rejects with the reason. */
export class ServerImageLibrary {
  imageTree = EMPTY_TREE;

  constructor() {
    observeFields(this);
  }

  async loadImages(signal?: AbortSignal): Promise<void> {
    this.imageTree = readImageTree(await request(libraryAddress(), { signal }));
  }

  async deleteNodes(paths: readonly ItemPath[]): Promise<void> {
    const answer = await request(libraryAddress(), {
      method: "DELETE",
      body: paths.map(toLocation),
    });
    if (answer !== true) throwRefusalFrom(answer);
    this.imageTree = removeNodes(this.imageTree, paths);
  }

  async uploadImage(file: File, folder: FolderPath, signal?: AbortSignal): Promise<UploadResult> {
    const body = new FormData();
    body.set("file", file);
    body.set("path", folder.join("/"));
    const answer = toObject(await request(libraryAddress(), { method: "POST", body, signal }));
    if (answer.alreadyExists === true) {
      return {
        conflictingUpload: { path: folder, name: file.name, ...readUpload(answer.imageNode) },
      };
    }
    return { path: this.addNodeFromAnswer(answer) };
  }

  /** Returns one answer for each move. Some of them may be refusals. */
  async moveImages(moves: readonly ImageMove[]): Promise<readonly object[]> {
    const answers = readAnswers(
      await request(libraryAddress("move"), { method: "POST", body: moves }),
    );
    if (!answers) return throwRefusal(undefined);
    for (const [index, answer] of answers.entries()) {
      if (answer.success !== true) continue;
      const { from } = moves[index] ?? {};
      if (from) this.imageTree = removeNodes(this.imageTree, [[...from.path, from.name]]);
      this.addNodeFromAnswer(answer);
    }
    return answers;
  }

  async deleteCancelledUpload(id: WidgetId): Promise<void> {
    const answer = await request(libraryAddress("tmp", id), { method: "DELETE" });
    if (answer !== true) throwRefusalFrom(answer);
  }

  /** The image manager has no button for this. */
  async createFolder(location: NodeLocation): Promise<void> {
    this.addNodeFromAnswer(
      await request(libraryAddress("directory"), { method: "POST", body: location }),
    );
  }

  /** Adds a node that the server has created, and returns its path. */
  addNodeFromAnswer(answer: unknown): ItemPath {
    const { success, imageNode } = toObject(answer);
    if (success !== true) throwRefusalFrom(answer);
    const node: ImageNode = readImageNode(imageNode);
    this.imageTree = addNode(this.imageTree, node);
    return getNodePath(node);
  }
}

const readAnswers = readList(toObject);
const readUpload = readLooseObject<Partial<ConflictingUpload>>({
  id: readId,
  path: readList(readTextOrNumber),
  name: readTextOrNumber,
});

function toLocation(path: ItemPath): NodeLocation {
  return { path: path.slice(0, -1), name: path.at(-1) ?? "" };
}

function throwRefusalFrom(answer: unknown): never {
  throwRefusal(readText(toObject(answer).message));
}
