type Level = "trace" | "debug" | "warn" | "error";

const write =
  (level: Level) =>
  (...entries: unknown[]): void =>
    // biome-ignore lint/suspicious/noConsole: the client's one door to the console, where the log listens.
    console[level](...entries);

/** What support may want to know later. Never pass a password, a session id or a share key. */
export const log = {
  trace: write("trace"),
  debug: write("debug"),
  warn: write("warn"),
  error: write("error"),
};
