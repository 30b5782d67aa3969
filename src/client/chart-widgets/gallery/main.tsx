import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { loadTexts } from "../../../shared/text/texts.ts";
import { createSampleHost } from "../../widgets/createSampleHost.ts";
import { ChartContentView } from "../ChartContentView.tsx";
import { chartViews } from "../chartViews.tsx";
import { createSampleWidgets } from "./samples.ts";
import "../../../shared/ui/design.css";
import "./gallery.css";

const host = createSampleHost(await loadTexts("english"));
const root = document.getElementById("root");
if (root) {
  createRoot(root).render(
    <StrictMode>
      {createSampleWidgets().map((widget) => {
        const View = chartViews[widget.kind] ?? ChartContentView;
        return (
          <section key={widget.id}>
            <h2>{widget.title}</h2>
            <View widget={widget} host={host} />
          </section>
        );
      })}
    </StrictMode>,
  );
}
