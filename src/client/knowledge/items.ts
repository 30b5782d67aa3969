import { decodeUri, isSafeLink, trimAddress } from "../../shared/core/links.ts";
import {
  type Reader,
  readBoolean,
  readList,
  readObject,
  readText,
  readTextOrNumber,
} from "../../shared/core/readers.ts";
import { resolveAddress } from "../connection/addresses.ts";

interface Authorship {
  readonly author: string;
  /** Shown in UTC, not in the time zone of the device. */
  readonly createdOn: Date | undefined;
}

/** A link or a file. */
export interface Resource extends Authorship {
  readonly title: string;
  readonly description: string;
  readonly fileType: string;
  /** Empty if the link is missing, or if it is unsafe because it could run a script. */
  readonly address: string;
}

interface Comment extends Authorship {
  readonly text: string;
}

export type Item = Resource | Comment;

export interface Items {
  readonly resources: readonly Resource[];
  readonly comments: readonly Comment[];
}

interface RawItem {
  readonly title?: string;
  readonly description?: string;
  readonly fileType?: string;
  readonly name?: string;
  readonly isFile?: boolean;
  readonly text?: string;
  readonly createdBy?: string;
  readonly createdOn?: string;
}

const readRawItem = readObject<RawItem>({
  title: readTextOrNumber,
  description: readText,
  fileType: readText,
  name: readTextOrNumber,
  isFile: readBoolean,
  text: readTextOrNumber,
  createdBy: readTextOrNumber,
  createdOn: readText,
});

/** The server sends the addresses of files relative to `baseUrl`. */
export function createResourceReader(baseUrl: string): Reader<Resource> {
  return (data) => {
    const rawItem = readRawItem(data);
    if (!rawItem) return undefined;
    const { title, description = "", fileType = "", name = "", isFile } = rawItem;
    const address = isFile ? resolveAddress(baseUrl, name) : addMissingScheme(name);
    return {
      title: title || (isFile ? fileNameIn(name) : name),
      description,
      fileType,
      address: name !== "" && isSafeLink(address) ? address : "",
      ...readAuthorship(rawItem),
    };
  };
}

function fileNameIn(address: string): string {
  const name = address.split("/").at(-1) ?? "";
  return decodeUri(name) ?? name;
}

const readComment: Reader<Comment> = (data) => {
  const rawItem = readRawItem(data);
  return rawItem && { text: rawItem.text ?? "", ...readAuthorship(rawItem) };
};

export function readItems(data: Readonly<Record<keyof Items, unknown>>, baseUrl: string): Items {
  return {
    resources: readList(createResourceReader(baseUrl))(data.resources) ?? [],
    comments: readList(readComment)(data.comments) ?? [],
  };
}

/** Items without a date are last. */
export function listNewestFirst({ resources, comments }: Items): readonly Item[] {
  const timeOf = ({ createdOn }: Item) => createdOn?.getTime() ?? 0;
  return [...resources, ...comments].sort((one, other) => timeOf(other) - timeOf(one));
}

function readAuthorship({ createdBy = "", createdOn = "" }: RawItem): Authorship {
  return { author: createdBy, createdOn: parseUtcTime(createdOn) };
}

/** The time is in UTC, even if the text doesn't end with "Z". */
function parseUtcTime(text: string): Date | undefined {
  const time = new Date(text.endsWith("Z") ? text : `${text}Z`);
  return Number.isNaN(time.getTime()) ? undefined : time;
}

/**
 * Adds "http://" if the user has left out the scheme. In "example.com:8080", the colon belongs to a port, not
 * to a scheme.
 */
function addMissingScheme(link: string): string {
  const address = trimAddress(link);
  return /^[a-z][a-z\d+.-]*:(?!\d)/i.test(address) ? address : `http://${address}`;
}
