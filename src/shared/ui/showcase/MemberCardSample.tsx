import { useState } from "react";
import { SimpleHeader } from "../headers/SimpleHeader.tsx";
import { IconButton } from "../Icon.tsx";
import { Action, Actions } from "../panel/Actions.tsx";
import { Figure, Figures } from "../panel/Figures.tsx";
import { Panel } from "../panel/Panel.ts";
import { PanelContent } from "../panel/PanelParts.tsx";
import { PanelView } from "../panel/PanelView.tsx";

const periods = [
  {
    title: "1 Jan 2026 - 20 Dec 2026",
    figures: { Sales: "4,847,799", Units: "24,475", "Margin %": "30.2%" },
  },
  {
    title: "1 Jan 2025 - 20 Dec 2025",
    figures: { Sales: "4,294,904", Units: "21,982", "Margin %": "34.1%" },
  },
  { title: "Change", figures: { Sales: "+12.9%", Units: "+11.3%", "Margin %": "-3.9" } },
];

/** Opens a card at the tapped point, as charts do. */
export function MemberCardSample() {
  const [opened, setOpened] = useState<{ panel: Panel; point: { x: number; y: number } }>();
  return (
    <>
      <button
        type="button"
        className="showcase-frame showcase-chart"
        onClick={({ clientX: x, clientY: y }) =>
          setOpened({ panel: new Panel({ name: "memberInfo" }), point: { x, y } })
        }
      >
        Tap anywhere for a member
      </button>
      {opened && (
        <PanelView panel={opened.panel} label="Details" target={opened.point}>
          {() => <MemberInfo onAction={opened.panel.close} />}
        </PanelView>
      )}
    </>
  );
}

function MemberInfo({ onAction }: { onAction: () => void }) {
  return (
    <>
      <SimpleHeader title="Details">
        <IconButton src="kmang.svg" label="Knowledge Manager" onPress={onAction} />
      </SimpleHeader>
      <Actions>
        <Action icon="downarrowg.svg" text="Downlevel" onPress={onAction} />
        <Action icon="maxg.svg" text="Expand" onPress={onAction} />
        <Action icon="maxg.svg" text="Focus" onPress={onAction} />
      </Actions>
      <PanelContent>
        <Figures>
          <Figure isMain label="Product:" value="Desk Compact" />
          <Figure label="Internal ID:" value="P-045" />
          <Figure label="Exceptions:" value="3" onPress={onAction} />
        </Figures>
        {periods.map(({ title, figures }) => (
          <Figures key={title} title={title}>
            {Object.entries(figures).map(([name, value]) => (
              <Figure key={name} label={`${name}:`} value={value} />
            ))}
          </Figures>
        ))}
      </PanelContent>
    </>
  );
}
