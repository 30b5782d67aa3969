import { createRoot } from "react-dom/client";
import { MemberPicker } from "../../src/member-picker/MemberPicker.ts";
import { MemberPickerView } from "../../src/member-picker/MemberPickerView.tsx";
import { loadTexts } from "../../src/text/texts.ts";
import { FloatingLayersProvider } from "../../src/ui/floating/Floating.tsx";
import { FloatingLayers } from "../../src/ui/floating/FloatingLayers.ts";
import { Panel } from "../../src/ui/panel/Panel.ts";
import { PanelView } from "../../src/ui/panel/PanelView.tsx";
import { TextsProvider } from "../../src/ui/TextsContext.tsx";
import "../../src/ui/design.css";

const MEMBERS = 50_000;
const NEXT_PAGE = 1000;
const ANSWER_MS = 100;

const texts = await loadTexts("english");
const panel = new Panel({ name: "members" });
const picker = new MemberPicker(() => texts, {
  title: "Customer",
  selected: [],
  ask: async ({ page, listed }) => {
    // A server's answer is a task of its own.
    await new Promise((answer) => setTimeout(answer, ANSWER_MS));
    const length = page === 0 ? MEMBERS : NEXT_PAGE;
    const members = Array.from({ length }, (_, index) => {
      const number = listed + index + 1;
      return { hostCode: `C-${number}`, name: `Customer ${number}` };
    });
    return { ok: true, data: { members, hasMore: true } };
  },
});

createRoot(document.querySelector("#root") as Element).render(
  <TextsProvider texts={texts}>
    <FloatingLayersProvider value={new FloatingLayers()}>
      <PanelView panel={panel} label="Customer" edge="right">
        {() => <MemberPickerView picker={picker} />}
      </PanelView>
    </FloatingLayersProvider>
  </TextsProvider>,
);
await picker.load();
