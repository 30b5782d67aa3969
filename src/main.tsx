import { createRoot } from "react-dom/client";
import { Client } from "./app/Client.ts";
import { ClientView } from "./app/ClientView.tsx";
import { webDevice } from "./device/WebDevice.ts";

const client = await Client.open(webDevice());
const element = document.getElementById("client");
if (element) createRoot(element).render(<ClientView client={client} />);
await client.start();
