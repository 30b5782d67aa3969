import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { type Connect, createServer, type Plugin, type ViteDevServer } from "vite";
import { readLateness } from "../sample-server/viewer/lateness.ts";

const ADDRESS = "/server/viewer/";
const PAGE = "sample-viewer/index.html";

/**
 * Puts the sample server's own web page below its address, from the sources or as it was built.
 * All that is neither the page nor a file of it goes to the server.
 */
export function sampleViewer(): Plugin {
  return {
    name: "orvane-sample-viewer",
    configureServer: ({ middlewares, httpServer }) => {
      // A server of its own, as the styles of both products are prepared in ways of their own.
      let viewer: Promise<ViteDevServer> | undefined;
      // After each edit of the sample server, another one takes its place.
      httpServer?.once("close", () => void viewer?.then((server) => server.close()));
      middlewares.use(holdBackViews);
      middlewares.use((request, response, next) => {
        if (!pathOf(request)) return next();
        viewer ??= createServer({
          configFile: "sample-viewer/vite.config.ts",
          appType: "custom",
          server: { middlewareMode: true, ...(httpServer && { hmr: { server: httpServer } }) },
        });
        viewer.then((server) => serve(server, request, response, next)).catch(next);
      });
    },
    configurePreviewServer: ({ middlewares, config }) => {
      middlewares.use(holdBackViews);
      middlewares.use((request, _response, next) => {
        const path = pathOf(request);
        if (!path) return next();
        const file = `viewer/${path === ADDRESS ? PAGE : path.slice(ADDRESS.length)}`;
        if (existsSync(join(config.root, config.build.outDir, file))) request.url = `/${file}`;
        next();
      });
    },
  };
}

/** Each comes when it is first drawn: as a file of its own or, from the sources, by the list of all. */
const holdBackViews: Connect.NextHandleFunction = ({ url = "", headers }, _, next) => {
  const isView =
    url.startsWith("/embedded/parts/") || headers.referer?.endsWith("/src/embedded/views.ts");
  const lateness = isView ? readLateness(headers.cookie) : 0;
  if (lateness > 0) setTimeout(next, lateness);
  else next();
};

/** Only what is fetched can be a file. */
function pathOf({ method, url = "" }: Connect.IncomingMessage): string | undefined {
  const [path = ""] = url.split("?");
  return method === "GET" && path.startsWith(ADDRESS) ? decodeURI(path) : undefined;
}

async function serve(
  viewer: ViteDevServer,
  request: Connect.IncomingMessage,
  response: Parameters<Connect.NextHandleFunction>[1],
  next: Connect.NextFunction,
): Promise<void> {
  const { url } = request;
  const path = pathOf(request) ?? "";
  const page = path === ADDRESS ? PAGE : path.replace(ADDRESS, "sample-viewer/");
  if (!page.endsWith(".html")) {
    return viewer.middlewares(request, response, (error?: unknown) => {
      // Files are looked for below the viewer's address alone.
      request.url = url;
      next(error);
    });
  }
  const html = await viewer.transformIndexHtml(`/${page}`, readFileSync(page, "utf8"));
  response.setHeader("content-type", "text/html").end(html);
}
