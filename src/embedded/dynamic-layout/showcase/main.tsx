import { configure } from "mobx";
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { loadTexts } from "../../../shared/text/texts.ts";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import { HostPage } from "./HostPage.tsx";
import { OwnGrid } from "./OwnGrid.tsx";
import { SampleHost } from "./SampleHost.ts";

configure({ enforceActions: "never" });

const root = document.querySelector("#root");
if (root) {
  createRoot(root).render(
    <StrictMode>
      <TextsProvider texts={await loadTexts("english")}>
        <HostPage host={new SampleHost()} />
      </TextsProvider>
      <OwnGrid />
    </StrictMode>,
  );
}
