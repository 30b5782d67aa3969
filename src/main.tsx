import { createRoot } from "react-dom/client";
import { Client } from "./app/Client.ts";
import { ClientView } from "./app/ClientView.tsx";
import type { IntentExtras } from "./app/links/Links.ts";
import { webDevice } from "./device/WebDevice.ts";

const client = await Client.open(webDevice());
const element = document.getElementById("client");
if (element) createRoot(element).render(<ClientView client={client} />);
// By these names the shells hand over links and what other apps want opened.
Object.assign(globalThis, {
  handleOpenURL: client.links.openUrl,
  IntentHandler: (intent: { extras?: IntentExtras }) =>
    client.links.openIntent(intent.extras ?? {}),
});
await client.start();
