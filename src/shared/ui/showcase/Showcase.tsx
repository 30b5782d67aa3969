import { type ReactNode, useState } from "react";
import type { Texts } from "../../text/texts.ts";
import { FloatingLayersProvider } from "../floating/FloatingLayer.tsx";
import { FloatingLayers } from "../floating/FloatingLayers.ts";
import { Icon } from "../Icon.tsx";
import { LoadMask } from "../LoadMask.ts";
import { LoadMaskView } from "../LoadMaskView.tsx";
import { MessageBox } from "../MessageBox.tsx";
import { Messages } from "../Messages.ts";
import { Toast } from "../Toast.tsx";
import { CardSamples } from "./CardSamples.tsx";
import { FieldSamples } from "./FieldSamples.tsx";
import { FilterPanelSample } from "./FilterPanelSample.tsx";
import { IconSamples } from "./IconSamples.tsx";
import { ListSamples } from "./ListSamples.tsx";
import { MemberCardSample } from "./MemberCardSample.tsx";
import { MessageSamples } from "./MessageSamples.tsx";
import { PathSamples } from "./PathSamples.tsx";
import { WidgetCardSample } from "./WidgetCardSample.tsx";
import "./showcase.css";

/** All shared controls on one page. */
export function Showcase({ texts }: { texts: Texts }) {
  const [mask] = useState(() => new LoadMask());
  const [messages] = useState(() => new Messages(() => texts));
  const [layers] = useState(() => new FloatingLayers());
  return (
    <FloatingLayersProvider value={layers}>
      <main className="showcase">
        <Icon src="loginscreen_logo_landscape.svg" svgClassName="showcase-logo" />
        <Section title="Changing a dashboard">
          <WidgetCardSample />
          <MemberCardSample />
          <FilterPanelSample />
          <PathSamples />
        </Section>
        <Section title="Fields">
          <FieldSamples />
        </Section>
        <Section title="Buttons and messages">
          <MessageSamples messages={messages} mask={mask} />
        </Section>
        <Section title="Lists and headers">
          <ListSamples />
        </Section>
        <Section title="Cards">
          <CardSamples />
        </Section>
        <Section title="Icons">
          <IconSamples />
        </Section>
      </main>
      <MessageBox messages={messages} />
      <LoadMaskView mask={mask} />
      <Toast messages={messages} />
    </FloatingLayersProvider>
  );
}

function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="showcase-section">
      <h2 className="showcase-title">{title}</h2>
      {children}
    </section>
  );
}
