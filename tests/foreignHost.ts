import { readFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";

/** The address of the views and their server in the README's example page. */
const ADDRESS = "http://localhost:5173/";

/**
 * How the example page loads the views. Older pages use a script tag instead, and don't wait until it has
 * loaded.
 */
const IMPORT = 'import "/embedded/embedded.js";';

/** Styles of the page that would make the views unusable if they applied to them. */
const HOSTILE_STYLES = `<style>
  * { margin: 7px; letter-spacing: 3px }
  body { text-transform: uppercase; cursor: wait; font: 30px serif }
  button, input, select, header, footer, section, table, td, label, span, svg { display: none }
  #grid div, dialog div { position: absolute; height: 3px; overflow: hidden }
  .button, .spacer, .active, .title, .icon, .menu, .row, .cell { visibility: hidden }
  [role] { pointer-events: none; opacity: 0 }
</style>`;

/**
 * Serves pages that load the embedded views from the client's address:
 *
 * - `/` is the README's example page.
 * - `/tag` is the same page with a script tag.
 * - `/early` uses the views before they have loaded.
 */
export async function startForeignHost(clientAddress: string) {
  const [, example = ""] = /```html\n(.*?)```/s.exec(readFileSync("README.md", "utf8")) ?? [];
  if (!example.includes(ADDRESS) || !example.includes(IMPORT))
    throw new Error("The README has no example page with this address and import");
  const page = example.replace("</head>", `${HOSTILE_STYLES}$&`);
  const tag = '<script type="module" src="/embedded/embedded.js"></script>';
  const pages: Record<string, string> = {
    "/": page,
    "/tag": page.replace(IMPORT, "").replace("</head>", `${tag}$&`),
    "/early": readFileSync("tests/pages/usesViewsEarly.html", "utf8"),
  };
  const host = createServer(({ url = "" }, response) => {
    const text = pages[url]?.replaceAll(ADDRESS, clientAddress);
    response.setHeader("content-type", "text/html").end(text);
  });
  await new Promise<void>((resolve) => host.listen(0, "localhost", resolve));
  const { port } = host.address() as AddressInfo;
  return { address: `http://localhost:${port}`, close: () => void host.close() };
}
