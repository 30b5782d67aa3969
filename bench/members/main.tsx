import { createRoot } from "react-dom/client";
import { MemberPicker } from "../../src/client/member-picker/MemberPicker.ts";
import { MemberPickerView } from "../../src/client/member-picker/MemberPickerView.tsx";
import { loadTexts } from "../../src/shared/text/texts.ts";
import { FloatingLayersProvider } from "../../src/shared/ui/floating/FloatingLayer.tsx";
import { FloatingLayers } from "../../src/shared/ui/floating/FloatingLayers.ts";
import { Panel } from "../../src/shared/ui/panel/Panel.ts";
import { PanelView } from "../../src/shared/ui/panel/PanelView.tsx";
import { TextsProvider } from "../../src/shared/ui/TextsContext.tsx";
import "../../src/shared/ui/design.css";

const MEMBERS = 50_000;
const NEXT_PAGE = 1000;
const ANSWER_MS = 100;

const texts = await loadTexts("english");
const panel = new Panel({ name: "members" });
const picker = new MemberPicker(() => texts, {
  title: "Customer",
  selected: [],
  loadMembers: async ({ page, loadedCount }) => {
    // Waits, because the answer of a real server is also handled in a separate task.
    await new Promise((answer) => setTimeout(answer, ANSWER_MS));
    const length = page === 0 ? MEMBERS : NEXT_PAGE;
    const members = Array.from({ length }, (_, index) => {
      const number = loadedCount + index + 1;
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
