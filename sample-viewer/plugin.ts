import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { type Connect, createServer, type Plugin, type ViteDevServer } from "vite";
import { readDelayCookie } from "../sample-server/viewer/viewerDelay.ts";

const ADDRESS = "/server/viewer/";
const PAGE = "sample-viewer/index.html";

/**
 * Serves the sample viewer at `/server/viewer/`, either from its sources or from the build. All other
 * requests go to the sample server.
 */
export function sampleViewerPlugin(): Plugin {
  return {
    name: "orvane-sample-viewer",
    configureServer: ({ middlewares, httpServer }) => {
      // The viewer has its own Vite server, because the styles of the two products are built differently.
      let viewer: Promise<ViteDevServer> | undefined;
      // After each edit of the sample server, Vite replaces its server. The viewer's server must then close,
      // too.
      httpServer?.once("close", () => void viewer?.then((server) => server.close()));
      middlewares.use(delayViews);
      middlewares.use((request, response, next) => {
        if (!getViewerPath(request)) return next();
        viewer ??= createServer({
          configFile: "sample-viewer/vite.config.ts",
          appType: "custom",
          server: { middlewareMode: true, ...(httpServer && { hmr: { server: httpServer } }) },
        });
        viewer.then((server) => serve(server, request, response, next)).catch(next);
      });
    },
    configurePreviewServer: ({ middlewares, config }) => {
      middlewares.use(delayViews);
      middlewares.use((request, _response, next) => {
        const path = getViewerPath(request);
        if (!path) return next();
        const file = `viewer/${path === ADDRESS ? PAGE : path.slice(ADDRESS.length)}`;
        if (existsSync(join(config.root, config.build.outDir, file))) request.url = `/${file}`;
        next();
      });
    },
  };
}

/**
 * Delays the code of views if the page requests this. In the build, each view has its own file. From the
 * sources, `views.ts` imports them.
 */
const delayViews: Connect.NextHandleFunction = ({ url = "", headers }, _, next) => {
  const isView =
    url.startsWith("/embedded/parts/") || headers.referer?.endsWith("/src/embedded/views.ts");
  const delayMs = isView ? readDelayCookie(headers.cookie) : 0;
  if (delayMs > 0) setTimeout(next, delayMs);
  else next();
};

/** Returns undefined if the request can't be for a file of the viewer. */
function getViewerPath({ method, url = "" }: Connect.IncomingMessage): string | undefined {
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
  const path = getViewerPath(request) ?? "";
  const page = path === ADDRESS ? PAGE : path.replace(ADDRESS, "sample-viewer/");
  if (!page.endsWith(".html")) {
    return viewer.middlewares(request, response, (error?: unknown) => {
      // Vite has removed the viewer's address from the path. The next handler needs the original one.
      request.url = url;
      next(error);
    });
  }
  const html = await viewer.transformIndexHtml(`/${page}`, readFileSync(page, "utf8"));
  response.setHeader("content-type", "text/html").end(html);
}
