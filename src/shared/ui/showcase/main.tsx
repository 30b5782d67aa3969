import { configure } from "mobx";
import { createRoot } from "react-dom/client";
import { loadTexts } from "../../text/texts.ts";
import { TextsProvider } from "../TextsContext.tsx";
import { Showcase } from "./Showcase.tsx";
import "../design.css";

configure({ enforceActions: "never" });

const texts = await loadTexts(new URLSearchParams(location.search).get("language") ?? "english");
const root = document.querySelector("#app");
if (root) {
  createRoot(root).render(
    <TextsProvider texts={texts}>
      <Showcase texts={texts} />
    </TextsProvider>,
  );
}
