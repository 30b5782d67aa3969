import {
  cpSync,
  createReadStream,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { extname, join } from "node:path";
import { buildOnce } from "./buildOnce.ts";

const TYPES: { readonly [ending: string]: string } = {
  ".css": "text/css",
  ".html": "text/html",
  ".js": "text/javascript",
  ".svg": "image/svg+xml",
};

/** Shows one of the views as soon as it is asked to. */
const VIEWER = `import "./embedded/embedded.js";
const { createView, mount, states, dialogs } = EmbeddedViews;
globalThis.show = (name) => {
  const view = createView(dialogs[name], { hostContainer: { onCalloutCancel() {} } });
  mount(createView(states.AppState, {}, view), document.querySelector("#view"));
};`;
const VIEWER_PAGE = `<div id="view" style="height: 400px"></div><script type="module" src="viewer.js"></script>`;

/** A plain web server with builds below any paths. */
export interface WebHost {
  readonly origin: string;
  /** What it serves. */
  readonly folder: string;
  /**
   * Puts a build below a path, with settings for the client and a page for the views. Gives the
   * address of the client there.
   */
  install(path: string, build?: string): Promise<string>;
  /** Answers all who come, as a sign-in of the host's own does. */
  gate: ((response: ServerResponse) => void) | undefined;
  /** Answers for files of this name, but ends only when the returned function is called. */
  stall(name: string): () => void;
  close(): void;
}

/** Says no more of each file than its kind, and these headers. */
export async function startHost(
  dashboardServer: string,
  headers: { readonly [name: string]: string } = {},
): Promise<WebHost> {
  const folder = mkdtempSync(join(tmpdir(), "orvane-host-"));
  const stalled = new Map<string, Promise<void>>();
  const send = async (file: string, response: ServerResponse) => {
    // Browsers don't ask again soon for what has been there for years.
    response.setHeader("last-modified", new Date(0).toUTCString());
    response.setHeader("content-type", TYPES[extname(file)] ?? "application/octet-stream");
    for (const [name, value] of Object.entries(headers)) response.setHeader(name, value);
    response.flushHeaders();
    await stalled.get(file);
    createReadStream(file).pipe(response);
  };
  const server = createServer(({ url = "" }, response) => {
    if (host.gate) return host.gate(response);
    const { pathname } = new URL(url, "http://host");
    const file = join(folder, pathname.endsWith("/") ? `${pathname}index.html` : pathname);
    if (existsSync(file)) return void send(file, response);
    response.writeHead(404, headers).end();
  });
  await new Promise<void>((resolve) => server.listen(0, "localhost", resolve));
  const origin = `http://localhost:${(server.address() as AddressInfo).port}`;
  const host: WebHost = {
    origin,
    folder,
    gate: undefined,
    async install(path, build) {
      const at = join(folder, path);
      const filter = (file: string) => !file.endsWith(".map");
      cpSync(build ?? (await buildOnce()), at, { recursive: true, filter });
      const loginSettings = { serverUrl: dashboardServer, serverIndex: 0 };
      writeFileSync(join(at, "managed-settings.json"), JSON.stringify({ loginSettings }));
      writeFileSync(join(at, "viewer.html"), VIEWER_PAGE);
      writeFileSync(join(at, "viewer.js"), VIEWER);
      return origin + path;
    },
    stall(name) {
      let release = () => {};
      const released = new Promise<void>((resolve) => {
        release = resolve;
      });
      stalled.set(join(folder, name), released);
      return release;
    },
    close() {
      server.close();
      server.closeAllConnections();
      rmSync(folder, { recursive: true, force: true });
    },
  };
  return host;
}

/** Makes the build in this folder another release: none of its files has the name of before. */
export function renameRelease(build: string, release: string): void {
  const assets = join(build, "assets");
  const names = readdirSync(assets);
  const rename = (name: string) => name.replace(/\.\w+$/, `-${release}$&`);
  for (const name of names) renameSync(join(assets, name), join(assets, rename(name)));
  for (const file of [
    "index.html",
    "signed-in.html",
    "service-worker.js",
    ...names.map((name) => `assets/${rename(name)}`),
  ]) {
    if (!/\.(?:js|css|html)$/.test(file)) continue;
    const text = names.reduce(
      (found, name) => found.replaceAll(name, rename(name)),
      readFileSync(join(build, file), "utf8"),
    );
    // The worker names its caches after this.
    writeFileSync(join(build, file), text.replace(/\b[\da-f]{12}\b/, release));
  }
}
