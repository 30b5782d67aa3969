import { defineConfig } from "vite";
import { sampleServer } from "./plugin.ts";

/** Starts the sample server alone, as a second server for a client that runs elsewhere. */
export default defineConfig({
  base: "/server/",
  appType: "custom",
  publicDir: false,
  // No page is served here, and the client's own server must find its packages as it left them.
  cacheDir: "node_modules/.vite/sample-server",
  optimizeDeps: { noDiscovery: true },
  plugins: [sampleServer()],
  // The sample server itself answers for other origins.
  server: { port: Number(process.env.PORT ?? 5174), strictPort: true, cors: false },
});
