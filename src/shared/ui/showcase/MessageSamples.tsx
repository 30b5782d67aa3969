import { useState } from "react";
import { Badge } from "../Badge.tsx";
import { Button } from "../Button.tsx";
import { FloatingLayer } from "../floating/FloatingLayer.tsx";
import { IconButton } from "../Icon.tsx";
import type { LoadMask } from "../LoadMask.ts";
import { ListRow } from "../lists/ListRow.tsx";
import type { Messages } from "../Messages.ts";

const WAIT_MS = 2000;

export function MessageSamples({ messages, mask }: { messages: Messages; mask: LoadMask }) {
  const [menu, setMenu] = useState<{ target?: Element; edge?: "left" }>();
  const wait = () => {
    setTimeout(mask.show("Loading dashboard..."), WAIT_MS);
  };
  const alert = () =>
    messages.alert("", "The dashboard information could not be loaded.<br>Please try again.", {
      buttons: [{ id: "logout", text: "Log Out", className: "orvane-alternate-btn" }],
    });
  return (
    <>
      <div className="showcase-row">
        <Button kind="primary" onPress={wait}>
          Load
        </Button>
        <Button onPress={() => messages.confirm("", "Clear cached credentials")}>Ask</Button>
        <Button onPress={alert}>Alert</Button>
        <Button disabled>Disabled</Button>
      </div>
      <div className="showcase-row">
        <IconButton
          src="orvane-menub.svg"
          label="Menu"
          badge="99+"
          onPress={() => setMenu({ edge: "left" })}
        />
        <IconButton
          src="dots.svg"
          label="More"
          onPress={(event) => setMenu({ target: event.currentTarget })}
        />
        <IconButton
          src="shareg.svg"
          label="Copy link"
          onPress={(event) =>
            messages.showToastBeside("Link copied to clipboard", 0, event.currentTarget)
          }
        />
        <IconButton src="favb.svg" label="Favorite" disabled />
      </div>
      {menu && (
        <FloatingLayer {...menu} label="Menu" onClose={() => setMenu(undefined)}>
          <div className="showcase-menu">
            <ListRow icon="orvane-homeb.svg" text="Home" aria-current="page" />
            <ListRow icon="dashboardsb.svg" text="Dashboards" />
            <ListRow icon="bellg.svg" text="Notifications" end={<Badge text="7" />} />
            <ListRow icon="settingsb.svg" text="Settings" onPress={() => setMenu(undefined)} />
          </div>
        </FloatingLayer>
      )}
    </>
  );
}
