type Level = "trace" | "debug" | "warn" | "error";

const write =
  (level: Level) =>
  (...entries: unknown[]): void =>
    // biome-ignore lint/suspicious/noConsole: the only place that writes to the console.
    console[level](...entries);

/**
 * Writes to the console. Users can send its content to support, so never log a password, a session id or a
 * share key.
 */
export const log = {
  trace: write("trace"),
  debug: write("debug"),
  warn: write("warn"),
  error: write("error"),
};
