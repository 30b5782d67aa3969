import { readFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";

/** Where the page in the README looks for the views and their server. */
const ADDRESS = "http://localhost:5173/";

/** How it gets them. Older pages have a tag for this, whose script is not waited for. */
const IMPORT = 'import "/embedded/embedded.js";';

/** What other style sheets of a page may say, without a thought for the views. */
const HOSTILE_STYLES = `<style>
  * { margin: 7px; letter-spacing: 3px }
  body { text-transform: uppercase; cursor: wait; font: 30px serif }
  button, input, select, header, footer, section, table, td, label, span, svg { display: none }
  #grid div, dialog div { position: absolute; height: 3px; overflow: hidden }
  .button, .spacer, .active, .title, .icon, .menu, .row, .cell { visibility: hidden }
  [role] { pointer-events: none; opacity: 0 }
</style>`;

/**
 * Others' pages with the views, which these get from the client's address: at "/" the one of the README,
 * at "/tag" the same with a tag, and at "/early" one that names the views before they have come.
 */
export async function startForeignHost(client: string) {
  const [, example = ""] = /```html\n(.*?)```/s.exec(readFileSync("README.md", "utf8")) ?? [];
  if (!example.includes(ADDRESS) || !example.includes(IMPORT))
    throw new Error("The README has no such page");
  const page = example.replace("</head>", `${HOSTILE_STYLES}$&`);
  const tag = '<script type="module" src="/embedded/embedded.js"></script>';
  const pages: Record<string, string> = {
    "/": page,
    "/tag": page.replace(IMPORT, "").replace("</head>", `${tag}$&`),
    "/early": readFileSync("tests/pages/namesViewsFirst.html", "utf8"),
  };
  const host = createServer(({ url = "" }, response) => {
    const text = pages[url]?.replaceAll(ADDRESS, client);
    response.setHeader("content-type", "text/html").end(text);
  });
  await new Promise<void>((resolve) => host.listen(0, "localhost", resolve));
  const { port } = host.address() as AddressInfo;
  return { address: `http://localhost:${port}`, close: () => void host.close() };
}
