import { readFile } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { ReadableStream as NodeStream } from "node:stream/web";
import type { Connect, Plugin, ViteDevServer } from "vite";
import { FONT_PATH } from "./pages.ts";
import type { SampleServer } from "./SampleServer.ts";
import { ConnectionError } from "./simulatedFaults.ts";

const serverPaths = /^\/(?:server|api\/quickactions)(?=[/?]|$)/i;
/** Clients load this file from the folder of their own page, where companies put it. */
const managedSettings = /^\/managed-settings\.json/;
const fontFile = "@fontsource-variable/open-sans/files/open-sans-latin-wght-normal.woff2";

/** Adds a sample dashboard server to the development server, the preview and the browser tests. */
export function sampleServerPlugin(): Plugin {
  return {
    name: "orvane-sample-server",
    configureServer: (server) => {
      server.middlewares.use(makeMiddleware());
      printSignInHint(server);
    },
    configurePreviewServer: (server) => void server.middlewares.use(makeMiddleware()),
  };
}

/** Prints how to sign in, below the address of the development server. */
function printSignInHint(server: ViteDevServer): void {
  const printUrls = server.printUrls.bind(server);
  server.printUrls = () => {
    printUrls();
    server.config.logger.info("  ➜  Sign in as demo with the password demo");
  };
}

function makeMiddleware(): Connect.NextHandleFunction {
  // Loaded with the first request, so that builds don't create the sample data.
  let server: Promise<SampleServer> | undefined;
  return (message, response, next) => {
    message.url = message.url?.replace(managedSettings, "/server/managed-settings.json");
    if (!serverPaths.test(message.url ?? "")) return next();
    if (message.url === FONT_PATH) return void sendFont(response).catch(next);
    server ??= import("./SampleServer.ts").then((module) => new module.SampleServer());
    server.then((ready) => forwardRequest(ready, message, response)).catch(next);
  };
}

/** The client shows help pages in a frame without an origin, so all origins must be allowed. */
async function sendFont(response: ServerResponse): Promise<void> {
  const font = await readFile(new URL(import.meta.resolve(fontFile)));
  response.setHeader("access-control-allow-origin", "*");
  response.setHeader("content-type", "font/woff2").end(font);
}

async function forwardRequest(
  server: SampleServer,
  message: IncomingMessage,
  response: ServerResponse,
) {
  const answer = await server.answer(toRequest(message)).catch((error: unknown) => {
    if (error instanceof ConnectionError) return undefined;
    throw error;
  });
  if (!answer) return void message.socket.destroy();
  response.writeHead(answer.status, Object.fromEntries(answer.headers));
  if (!answer.body) return void response.end();
  // Ignore the error if the client closes the connection before the end of the answer.
  await pipeline(Readable.fromWeb(answer.body as NodeStream), response).catch(() => undefined);
}

function toRequest(message: IncomingMessage): Request {
  const hasBody = message.method !== "GET" && message.method !== "HEAD";
  return new Request(new URL(message.url ?? "", `http://${message.headers.host ?? "localhost"}`), {
    method: message.method ?? "GET",
    headers: Object.entries(message.headers).map(([name, value]) => [name, String(value)]),
    ...(hasBody && { body: Readable.toWeb(message) as ReadableStream, duplex: "half" }),
  });
}
