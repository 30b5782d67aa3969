import { toFields, toList } from "../widgets/json.ts";
import { makeSampleImages } from "./sampleImages.ts";

/** Identifies an image or a folder by the folders above it, and its own name. */
export interface ImagePath {
  readonly path: readonly string[];
  readonly name: string;
}

export interface LibraryImage {
  readonly content: Blob;
  /** In pixels, if known. */
  readonly width?: number;
  readonly height?: number;
  /** Distinguishes the image from earlier ones with the same name. */
  readonly version?: string;
  /** A dashboard shows the image, so it can't be deleted. */
  readonly isInUse?: boolean;
}

interface Refusal {
  readonly success: false;
  readonly message: string;
}

const MEDIA_TYPES: Readonly<Record<string, string>> = {
  jpg: "image/jpeg",
  jpeg: "image/jpeg",
  png: "image/png",
  gif: "image/gif",
  svg: "image/svg+xml",
  bmp: "image/bmp",
};
const INVALID_NAME = /[\\/:*?"<>|\p{Cc}]|^\.|[. ]$|^$/u;
const NOT_FOUND_MESSAGE = "This is not there any more.";

/** The uploaded images, in folders. Each has a path, such as "Logos/2020/orvane-mark.svg". */
export class ImageLibrary {
  readonly #folders = new Set(["", "Catalogue", "Catalogue/Spring 2027", "Logos", "Logos/2020"]);
  readonly #images = new Map<string, LibraryImage>(makeSampleImages());
  /** Uploads whose name already exists, by their ids. They wait until the user has chosen another name. */
  readonly #waitingUploads = new Map<string, LibraryImage>();

  /** Returns the content of a folder: first its subfolders with everything in them, and then its images. */
  describeFolder(folder: readonly string[] = []): object {
    const path = [...folder];
    const folders = this.#listNamesIn(this.#folders, folder).map((name) =>
      this.describeFolder([...path, name]),
    );
    const images = this.#listNamesIn(this.#images.keys(), folder).map((name) =>
      this.#describeImage({ path, name }),
    );
    return {
      name: path.at(-1) ?? "Images",
      path: path.slice(0, -1),
      children: [...folders, ...images],
    };
  }

  /** Returns the content of a folder, without that of its subfolders. */
  listFolder(path: string): unknown {
    if (!this.#folders.has(path)) return { errorMessage: NOT_FOUND_MESSAGE };
    const folder = path.split("/").filter(Boolean);
    return toList(toFields(this.describeFolder(folder)).children).map((child) => {
      const { name, children, thumbnailUrl, version } = toFields(child);
      return { name, isDir: children !== undefined, thumbnailUrl, version };
    });
  }

  getImageResponse(path: string): Response | undefined {
    const image = this.#images.get(path);
    return image && makeImageResponse(image.content, mediaTypeOf(path) ?? "");
  }

  upload(content: File, folder: string): object {
    const imagePath = { path: folder.split("/").filter(Boolean), name: content.name };
    const refusal = this.#checkPath(imagePath);
    if (refusal) return refusal;
    if (content.size === 0) return makeRefusal(`There is nothing in ${content.name}.`);
    const id = crypto.randomUUID();
    const image = { content, version: id };
    if (!this.#exists(imagePath)) return this.#saveImage(imagePath, image);
    this.#waitingUploads.set(id, image);
    return { alreadyExists: true, imageNode: { ...imagePath, id, size: content.size } };
  }

  cancelUpload(id: string): boolean {
    return this.#waitingUploads.delete(id);
  }

  /** Deletes either all of these images and folders, or none. */
  delete(items: readonly ImagePath[]): unknown {
    const paths = items.map(joinPath);
    if (paths.some((path) => !this.#images.has(path) && !this.#isFolder(path))) return false;
    const allPaths = paths.flatMap((path) => this.#listPathsIn(path));
    const usedPath = allPaths.find((path) => this.#images.get(path)?.isInUse);
    if (usedPath) return { errorMessage: `A dashboard shows ${usedPath}, so it can't be deleted.` };
    for (const path of allPaths) {
      this.#images.delete(path);
      this.#folders.delete(path);
    }
    return true;
  }

  createFolder(newFolder: ImagePath): object {
    const path = joinPath(newFolder);
    if (!this.#folders.has(newFolder.path.join("/"))) return makeRefusal(NOT_FOUND_MESSAGE);
    if (INVALID_NAME.test(newFolder.name)) return makeRefusal("A folder can't have this name.");
    if (this.#exists(newFolder))
      return makeRefusal(`There is already something named ${newFolder.name}.`);
    this.#folders.add(path);
    return { success: true, imageNode: this.describeFolder([...newFolder.path, newFolder.name]) };
  }

  /** Moves or renames an image: one of the library, or an upload that is waiting for another name. */
  move({ uploadId, from, to }: { uploadId?: string; from?: ImagePath; to: ImagePath }): object {
    const origin = from && joinPath(from);
    const image = this.#waitingUploads.get(uploadId ?? "") ?? this.#images.get(origin ?? "");
    if (!image) return makeRefusal(NOT_FOUND_MESSAGE);
    const refusal = this.#checkPath(to);
    if (refusal) return refusal;
    if (this.#exists(to)) return makeRefusal(`There is already an image named ${to.name}.`);
    this.#waitingUploads.delete(uploadId ?? "");
    this.#images.delete(origin ?? "");
    return { ...this.#saveImage(to, image), from };
  }

  #saveImage(imagePath: ImagePath, image: LibraryImage): object {
    this.#images.set(joinPath(imagePath), image);
    return { success: true, imageNode: this.#describeImage(imagePath) };
  }

  #describeImage({ path, name }: ImagePath): object {
    const thumbnailUrl = joinPath({ path, name });
    const { content, ...details } = this.#images.get(thumbnailUrl) ?? {};
    return { name, path, thumbnailUrl, size: content?.size, ...details };
  }

  #checkPath(imagePath: ImagePath): Refusal | undefined {
    const { path, name } = imagePath;
    if (!this.#folders.has(path.join("/"))) return makeRefusal(NOT_FOUND_MESSAGE);
    if (!mediaTypeOf(name))
      return makeRefusal(`${name} is no image of a type that pages can show.`);
    if (INVALID_NAME.test(name)) return makeRefusal(`An image can't be named ${name}.`);
    if (looksEncoded(joinPath(imagePath))) {
      return makeRefusal(`Addresses can't carry the name ${name}. Please use one without "%".`);
    }
    return undefined;
  }

  #exists(item: ImagePath): boolean {
    return this.#images.has(joinPath(item)) || this.#folders.has(joinPath(item));
  }

  #isFolder(path: string): boolean {
    return path !== "" && this.#folders.has(path);
  }

  #listPathsIn(path: string): readonly string[] {
    const all = [...this.#images.keys(), ...this.#folders];
    return all.filter((other) => other === path || other.startsWith(`${path}/`));
  }

  #listNamesIn(paths: Iterable<string>, folder: readonly string[]): readonly string[] {
    const start = folder.map((name) => `${name}/`).join("");
    return [...paths]
      .filter((path) => path.startsWith(start) && path !== "")
      .map((path) => path.slice(start.length))
      .filter((name) => name !== "" && !name.includes("/"))
      .toSorted((one, other) => one.localeCompare(other, "en", { numeric: true }));
  }
}

function joinPath({ path, name }: ImagePath): string {
  return [...path, name].join("/");
}

function mediaTypeOf(name: string): string | undefined {
  return MEDIA_TYPES[name.slice(name.lastIndexOf(".") + 1).toLowerCase()];
}

/** Whether pages would mistake the path for an encoded one, and load another image. */
function looksEncoded(path: string): boolean {
  if (/%(?![\da-f]{2})/i.test(path)) return false;
  try {
    return decodeURIComponent(path) !== path;
  } catch {
    return false;
  }
}

function makeRefusal(message: string): Refusal {
  return { success: false, message };
}

/** Any user may have uploaded the image, so browsers must not run scripts in it. */
function makeImageResponse(content: Blob, type: string): Response {
  return new Response(content, {
    headers: {
      "content-type": type,
      "content-security-policy":
        "default-src 'none'; img-src data:; style-src 'unsafe-inline'; sandbox",
      "x-content-type-options": "nosniff",
      // Another image may later get the same name.
      "cache-control": "no-cache",
    },
  });
}
