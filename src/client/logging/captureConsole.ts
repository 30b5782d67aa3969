import type { LogSource } from "./LogStore.ts";

const SOURCES = {
  log: "STDOUT",
  trace: "STDTRACE",
  debug: "STDDEBUG",
  warn: "WARN",
  error: "ERROR",
} as const satisfies { readonly [level: string]: LogSource };

type Capture = (source: LogSource, values: readonly unknown[]) => boolean;

/**
 * Passes all calls of the console to `capture`, until the signal aborts. If `capture` returns false, the
 * console doesn't show the values.
 */
export function captureConsole(capture: Capture, signal?: AbortSignal): void {
  const { console } = globalThis;
  for (const [name, source] of Object.entries(SOURCES)) {
    const level = name as keyof typeof SOURCES;
    const write = console[level];
    const hook = (...values: unknown[]): void => {
      if (signal?.aborted || capture(source, values)) write.apply(console, values);
    };
    console[level] = hook;
    signal?.addEventListener("abort", () => {
      if (console[level] === hook) console[level] = write;
    });
  }
}
