import { configure } from "mobx";
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { HostPage } from "./HostPage.tsx";
import { SampleHost } from "./SampleHost.ts";

configure({ enforceActions: "never" });

const root = document.querySelector("#root");
if (root) {
  createRoot(root).render(
    <StrictMode>
      <HostPage host={new SampleHost()} />
    </StrictMode>,
  );
}
