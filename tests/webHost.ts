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

/** Defines `show`, which the tests call to show one of the embedded views. */
const VIEWER = `import "./embedded/embedded.js";
const { createView, mount, states, dialogs } = EmbeddedViews;
globalThis.show = (name) => {
  const view = createView(dialogs[name], { hostContainer: { onCalloutCancel() {} } });
  mount(createView(states.AppState, {}, view), document.querySelector("#view"));
};`;
const VIEWER_PAGE = `<div id="view" style="height: 400px"></div><script type="module" src="viewer.js"></script>`;

/** A simple web server. Tests add builds to it, under any path. */
export interface WebHost {
  readonly origin: string;
  /** Contains the files that the host serves. Tests may change them. */
  readonly folder: string;
  /**
   * Adds a build under this path, with settings for the client and a page for the embedded views. Returns the
   * client's address.
   */
  installBuild(path: string, build?: string): Promise<string>;
  /** If set, answers all requests instead of the files, as a host does that requires its own sign-in. */
  answerWithSignIn: ((response: ServerResponse) => void) | undefined;
  /** Sends only the headers of this file until the returned function is called. */
  holdBackBody(name: string): () => void;
  close(): void;
}

/** Starts a host. With each file, it sends `headers`, the type and an old date, but nothing about caching. */
export async function startHost(
  dashboardServer: string,
  headers: { readonly [name: string]: string } = {},
): Promise<WebHost> {
  const folder = mkdtempSync(join(tmpdir(), "orvane-host-"));
  const stalled = new Map<string, Promise<void>>();
  const send = async (file: string, response: ServerResponse) => {
    // If a file seems to be years old, browsers use their stored copy for a long time.
    response.setHeader("last-modified", new Date(0).toUTCString());
    response.setHeader("content-type", TYPES[extname(file)] ?? "application/octet-stream");
    for (const [name, value] of Object.entries(headers)) response.setHeader(name, value);
    response.flushHeaders();
    await stalled.get(file);
    createReadStream(file).pipe(response);
  };
  const server = createServer(({ url = "" }, response) => {
    if (host.answerWithSignIn) return host.answerWithSignIn(response);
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
    answerWithSignIn: undefined,
    async installBuild(path, build) {
      const at = join(folder, path);
      const filter = (file: string) => !file.endsWith(".map");
      cpSync(build ?? (await buildOnce()), at, { recursive: true, filter });
      const loginSettings = { serverUrl: dashboardServer, serverIndex: 0 };
      writeFileSync(join(at, "managed-settings.json"), JSON.stringify({ loginSettings }));
      writeFileSync(join(at, "viewer.html"), VIEWER_PAGE);
      writeFileSync(join(at, "viewer.js"), VIEWER);
      return origin + path;
    },
    holdBackBody(name) {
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

/** Turns the build in this folder into another version, in which all assets have other names. */
export function renameAssets(build: string, version: string): void {
  const assets = join(build, "assets");
  const names = readdirSync(assets);
  const rename = (name: string) => name.replace(/\.\w+$/, `-${version}$&`);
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
    // The 12 digits are the version of the service worker, which its caches are named after.
    writeFileSync(join(build, file), text.replace(/\b[\da-f]{12}\b/, version));
  }
}
