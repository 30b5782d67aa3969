import { parseJson } from "../../shared/core/json.ts";

/**
 * Yields the JSON messages of a server-sent event stream. Each part may end in the middle of a message.
 * Invalid messages are skipped.
 */
export async function* parseEventStream(
  parts: AsyncIterable<string>,
): AsyncGenerator<unknown, void> {
  let rest = "";
  for await (const part of parts) {
    const events = (rest + part).replaceAll("\r\n", "\n").split("\n\n");
    rest = events.pop() ?? "";
    for (const event of events) {
      const message = parseJson(dataOf(event));
      if (message !== undefined) yield message;
    }
  }
}

function dataOf(event: string): string {
  const lines = event.split("\n").filter((line) => line.startsWith("data:"));
  return lines.map((line) => line.slice("data:".length)).join("\n");
}
