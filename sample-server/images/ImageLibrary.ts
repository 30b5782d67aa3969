import { toFields, toList } from "../widgets/json.ts";
import { makeSampleImages } from "./sampleImages.ts";

/** Identifies an image or a folder by the folders above it, and its own name. */
export interface Place {
  readonly path: readonly string[];
  readonly name: string;
}

export interface Picture {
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

const TYPES: Readonly<Record<string, string>> = {
  jpg: "image/jpeg",
  jpeg: "image/jpeg",
  png: "image/png",
  gif: "image/gif",
  svg: "image/svg+xml",
  bmp: "image/bmp",
};
const NOT_IN_NAMES = /[\\/:*?"<>|\p{Cc}]|^\.|[. ]$|^$/u;
const NOT_THERE = "This is not there any more.";

/** The uploaded images, in folders. Each has a path, such as "Logos/2020/orvane-mark.svg". */
export class ImageLibrary {
  readonly #folders = new Set(["", "Catalogue", "Catalogue/Spring 2027", "Logos", "Logos/2020"]);
  readonly #pictures = new Map<string, Picture>(makeSampleImages());
  /** Uploads whose name already exists, by their ids. They wait until the user has chosen another name. */
  readonly #waiting = new Map<string, Picture>();

  /** Returns the content of a folder: first its subfolders with everything in them, and then its images. */
  describe(folder: readonly string[] = []): object {
    const path = [...folder];
    const folders = this.#namesIn(this.#folders, folder).map((name) =>
      this.describe([...path, name]),
    );
    const pictures = this.#namesIn(this.#pictures.keys(), folder).map((name) =>
      this.#describePicture({ path, name }),
    );
    return {
      name: path.at(-1) ?? "Images",
      path: path.slice(0, -1),
      children: [...folders, ...pictures],
    };
  }

  /** Returns the content of a folder, without that of its subfolders. */
  list(path: string): unknown {
    if (!this.#folders.has(path)) return { errorMessage: NOT_THERE };
    const folder = path.split("/").filter(Boolean);
    return toList(toFields(this.describe(folder)).children).map((child) => {
      const { name, children, thumbnailUrl, version } = toFields(child);
      return { name, isDir: children !== undefined, thumbnailUrl, version };
    });
  }

  find(path: string): Response | undefined {
    const picture = this.#pictures.get(path);
    return picture && show(picture.content, typeOf(path) ?? "");
  }

  add(content: File, folder: string): object {
    const place = { path: folder.split("/").filter(Boolean), name: content.name };
    const refusal = this.#refuse(place);
    if (refusal) return refusal;
    if (content.size === 0) return fail(`There is nothing in ${content.name}.`);
    const id = crypto.randomUUID();
    const picture = { content, version: id };
    if (!this.#isTaken(place)) return this.#put(place, picture);
    this.#waiting.set(id, picture);
    return { alreadyExists: true, imageNode: { ...place, id, size: content.size } };
  }

  dropUpload(id: string): boolean {
    return this.#waiting.delete(id);
  }

  /** Deletes either all of these images and folders, or none. */
  delete(places: readonly Place[]): unknown {
    const paths = places.map(toPath);
    if (paths.some((path) => !this.#pictures.has(path) && !this.#isFolder(path))) return false;
    const all = paths.flatMap((path) => this.#allIn(path));
    const used = all.find((path) => this.#pictures.get(path)?.isInUse);
    if (used) return { errorMessage: `A dashboard shows ${used}, so it can't be deleted.` };
    for (const path of all) {
      this.#pictures.delete(path);
      this.#folders.delete(path);
    }
    return true;
  }

  createFolder(place: Place): object {
    const path = toPath(place);
    if (!this.#folders.has(place.path.join("/"))) return fail(NOT_THERE);
    if (NOT_IN_NAMES.test(place.name)) return fail("A folder can't have this name.");
    if (this.#isTaken(place)) return fail(`There is already something named ${place.name}.`);
    this.#folders.add(path);
    return { success: true, imageNode: this.describe([...place.path, place.name]) };
  }

  /** Moves or renames an image: one of the library, or an upload that is waiting for another name. */
  move({ uploadId, from, to }: { uploadId?: string; from?: Place; to: Place }): object {
    const origin = from && toPath(from);
    const picture = this.#waiting.get(uploadId ?? "") ?? this.#pictures.get(origin ?? "");
    if (!picture) return fail(NOT_THERE);
    const refusal = this.#refuse(to);
    if (refusal) return refusal;
    if (this.#isTaken(to)) return fail(`There is already an image named ${to.name}.`);
    this.#waiting.delete(uploadId ?? "");
    this.#pictures.delete(origin ?? "");
    return { ...this.#put(to, picture), from };
  }

  #put(place: Place, picture: Picture): object {
    this.#pictures.set(toPath(place), picture);
    return { success: true, imageNode: this.#describePicture(place) };
  }

  #describePicture({ path, name }: Place): object {
    const thumbnailUrl = toPath({ path, name });
    const { content, ...details } = this.#pictures.get(thumbnailUrl) ?? {};
    return { name, path, thumbnailUrl, size: content?.size, ...details };
  }

  #refuse(place: Place): Refusal | undefined {
    const { path, name } = place;
    if (!this.#folders.has(path.join("/"))) return fail(NOT_THERE);
    if (!typeOf(name)) return fail(`${name} is no image of a type that pages can show.`);
    if (NOT_IN_NAMES.test(name)) return fail(`An image can't be named ${name}.`);
    if (isMistaken(toPath(place))) {
      return fail(`Addresses can't carry the name ${name}. Please use one without "%".`);
    }
    return undefined;
  }

  #isTaken(place: Place): boolean {
    return this.#pictures.has(toPath(place)) || this.#folders.has(toPath(place));
  }

  #isFolder(path: string): boolean {
    return path !== "" && this.#folders.has(path);
  }

  #allIn(path: string): readonly string[] {
    const all = [...this.#pictures.keys(), ...this.#folders];
    return all.filter((other) => other === path || other.startsWith(`${path}/`));
  }

  #namesIn(paths: Iterable<string>, folder: readonly string[]): readonly string[] {
    const start = folder.map((name) => `${name}/`).join("");
    return [...paths]
      .filter((path) => path.startsWith(start) && path !== "")
      .map((path) => path.slice(start.length))
      .filter((name) => name !== "" && !name.includes("/"))
      .toSorted((one, other) => one.localeCompare(other, "en", { numeric: true }));
  }
}

function toPath({ path, name }: Place): string {
  return [...path, name].join("/");
}

function typeOf(name: string): string | undefined {
  return TYPES[name.slice(name.lastIndexOf(".") + 1).toLowerCase()];
}

/** Whether pages would mistake the path for an encoded one, and load another image. */
function isMistaken(path: string): boolean {
  if (/%(?![\da-f]{2})/i.test(path)) return false;
  try {
    return decodeURIComponent(path) !== path;
  } catch {
    return false;
  }
}

function fail(message: string): Refusal {
  return { success: false, message };
}

/** Any user may have uploaded the image, so browsers must not run scripts in it. */
function show(content: Blob, type: string): Response {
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
