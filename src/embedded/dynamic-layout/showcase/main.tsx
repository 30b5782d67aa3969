import { configure } from "mobx";
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { EmbeddedTextsProvider } from "../../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../../text/embeddedTexts.ts";
import { HostPage } from "./HostPage.tsx";
import { SampleHost } from "./SampleHost.ts";
import { StandaloneGrid } from "./StandaloneGrid.tsx";

configure({ enforceActions: "never" });

const root = document.querySelector("#root");
if (root) {
  createRoot(root).render(
    <StrictMode>
      <EmbeddedTextsProvider texts={await loadEmbeddedTexts("english")}>
        <HostPage host={new SampleHost()} />
      </EmbeddedTextsProvider>
      <StandaloneGrid />
    </StrictMode>,
  );
}
