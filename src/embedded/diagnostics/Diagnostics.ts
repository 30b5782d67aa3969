import { observeFields } from "../../shared/core/observeFields.ts";
import { readList, readObject, readTextOrNumber } from "../../shared/core/readers.ts";
import { optionalAddresses, requestIfSupported } from "../host/optionalAddresses.ts";
import { DialogExchange } from "../window/DialogExchange.ts";

export interface Trace {
  readonly traceId: string;
  readonly operationName?: string;
  readonly duration?: string;
}

const SHOW_COPIED_MS = 2000;

const readTraces = readList(
  readObject<Trace>(
    { traceId: readTextOrNumber, operationName: readTextOrNumber, duration: readTextOrNumber },
    "traceId",
  ),
);

/** The traces of the server's latest operations. Users send them to support. */
export class Diagnostics {
  readonly exchange = new DialogExchange(async (signal) => {
    this.traces =
      readTraces(await requestIfSupported(optionalAddresses.traces(), { signal })) ?? [];
  });
  traces: readonly Trace[] = [];
  copiedTraceId: string | undefined = undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    observeFields(this);
  }

  async copyTraceId(traceId: string): Promise<void> {
    try {
      await navigator.clipboard.writeText(traceId);
    } catch (error) {
      return reportError(new Error(`Failed to copy text: ${error}`));
    }
    clearTimeout(this.#timer);
    this.copiedTraceId = traceId;
    this.#timer = setTimeout(() => {
      this.copiedTraceId = undefined;
    }, SHOW_COPIED_MS);
  }

  /** One line per trace, without a header. */
  get tracesAsCsv(): string {
    return this.traces
      .map((trace) =>
        [trace.traceId, trace.operationName, trace.duration].map(quoteCsvField).join(","),
      )
      .join("\n");
  }
}

/**
 * Spreadsheet programs would run a field such as "=1+1" as a formula, so it gets an apostrophe at the start.
 */
function quoteCsvField(field = ""): string {
  const text = /^[=+\-@]/.test(field) ? `'${field}` : field;
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}
