import "../../styles/base.css";
import "../../../shared/ui/design.css";
import "../../styles/design.css";
import { createRoot } from "react-dom/client";
import { EmbeddedTextsProvider } from "../../text/EmbeddedTextsContext.tsx";
import { loadPageTexts } from "../../text/pageTexts.ts";
import { ControlsPage } from "./ControlsPage.tsx";

const root = document.querySelector("#controls");
if (root) {
  createRoot(root).render(
    <EmbeddedTextsProvider texts={await loadPageTexts()}>
      <ControlsPage />
    </EmbeddedTextsProvider>,
  );
}
