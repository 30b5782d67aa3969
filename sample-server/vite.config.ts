import { defineConfig } from "vite";
import { sampleServerPlugin } from "./plugin.ts";

/** Starts only the sample server, so that a client can use it from another origin. */
export default defineConfig({
  base: "/server/",
  appType: "custom",
  publicDir: false,
  // Uses its own cache. Otherwise, it would remove the packages that the client's development server has
  // prepared.
  cacheDir: "node_modules/.vite/sample-server",
  optimizeDeps: { noDiscovery: true },
  plugins: [sampleServerPlugin()],
  // The sample server itself sends the headers for other origins.
  server: { port: Number(process.env.PORT ?? 5174), strictPort: true, cors: false },
});
