import { cleanAddress, decodeUri, isSafeLink } from "../../shared/core/links.ts";
import {
  type Reader,
  readBoolean,
  readList,
  readObject,
  readText,
  readTextOrNumber,
} from "../../shared/core/readers.ts";
import { resolveAddress } from "../connection/addresses.ts";

interface Authored {
  readonly author: string;
  /** Shown in UTC, not in the time zone of the device. */
  readonly createdOn: Date | undefined;
}

/** A link or a file. */
export interface Resource extends Authored {
  readonly title: string;
  readonly description: string;
  readonly fileType: string;
  /** Empty if there is no safe link. */
  readonly address: string;
}

interface Comment extends Authored {
  readonly text: string;
}

export type Item = Resource | Comment;

export interface Items {
  readonly resources: readonly Resource[];
  readonly comments: readonly Comment[];
}

interface Sent {
  readonly title?: string;
  readonly description?: string;
  readonly fileType?: string;
  readonly name?: string;
  readonly isFile?: boolean;
  readonly text?: string;
  readonly createdBy?: string;
  readonly createdOn?: string;
}

const readSent = readObject<Sent>({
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
export function readResource(baseUrl: string): Reader<Resource> {
  return (given) => {
    const sent = readSent(given);
    if (!sent) return undefined;
    const { title, description = "", fileType = "", name = "", isFile } = sent;
    const address = isFile ? resolveAddress(baseUrl, name) : completeLink(name);
    return {
      title: title || (isFile ? fileNameIn(name) : name),
      description,
      fileType,
      address: name !== "" && isSafeLink(address) ? address : "",
      ...readAuthored(sent),
    };
  };
}

function fileNameIn(address: string): string {
  const name = address.split("/").at(-1) ?? "";
  return decodeUri(name) ?? name;
}

const readComment: Reader<Comment> = (given) => {
  const sent = readSent(given);
  return sent && { text: sent.text ?? "", ...readAuthored(sent) };
};

export function readItems(given: Readonly<Record<keyof Items, unknown>>, baseUrl: string): Items {
  return {
    resources: readList(readResource(baseUrl))(given.resources) ?? [],
    comments: readList(readComment)(given.comments) ?? [],
  };
}

/** Items without a date are last. */
export function sortItems({ resources, comments }: Items): readonly Item[] {
  const timeOf = ({ createdOn }: Item) => createdOn?.getTime() ?? 0;
  return [...resources, ...comments].sort((one, other) => timeOf(other) - timeOf(one));
}

function readAuthored({ createdBy = "", createdOn = "" }: Sent): Authored {
  return { author: createdBy, createdOn: readServerTime(createdOn) };
}

/** The time is in UTC, even if the text doesn't end with "Z". */
function readServerTime(text: string): Date | undefined {
  const time = new Date(text.endsWith("Z") ? text : `${text}Z`);
  return Number.isNaN(time.getTime()) ? undefined : time;
}

/**
 * Adds "http://" if the user has left out the scheme. In "example.com:8080", the colon belongs to a port, not
 * to a scheme.
 */
function completeLink(link: string): string {
  const address = cleanAddress(link);
  return /^[a-z][a-z\d+.-]*:(?!\d)/i.test(address) ? address : `http://${address}`;
}
