import { configure } from "mobx";
import { createRoot } from "react-dom/client";
import { makeCompany } from "../../../../sample-server/company/company.ts";
import { loadTexts } from "../../../shared/text/texts.ts";
import { GridContentView } from "../GridContentView.tsx";
import { SampleGrid } from "./sampleGrid.ts";
import { SAMPLES } from "./samples.ts";
import "../../../shared/ui/design.css";
import "./gallery.css";

configure({ enforceActions: "never" });

const texts = await loadTexts("english");
const company = makeCompany();
const selectedName = location.hash.slice(1);
const root = document.querySelector("#app");
if (root) {
  createRoot(root).render(
    Object.entries(SAMPLES)
      .filter(([name]) => selectedName === "" || selectedName === name)
      .map(([name, definition]) => {
        const sample = new SampleGrid(texts, definition, { company });
        return (
          <section key={name} className="grid-sample">
            <h2>{definition.title}</h2>
            <GridContentView widget={sample.widget} host={sample.host} />
          </section>
        );
      }),
  );
}
