import { observer } from "mobx-react-lite";
import { useRef } from "react";
import { SimpleHeader } from "../../../shared/ui/headers/SimpleHeader.tsx";
import { ListRow } from "../../../shared/ui/lists/ListRow.tsx";
import { PanelContent } from "../../../shared/ui/panel/PanelParts.tsx";
import { PanelView } from "../../../shared/ui/panel/PanelView.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { Sharing } from "./Sharing.ts";
import type { ShareLinks } from "./shareLinks.ts";
import "./sharing.css";

export const SharingView = observer(function SharingView({ sharing }: { sharing: Sharing }) {
  const { hasLandingPage, visibleLinks, panel } = sharing;
  const texts = useTexts();
  return (
    <PanelView panel={panel} label={texts.SHARE} className="share-dashboard-dialog">
      {() => (
        <>
          <SimpleHeader title={texts.SHARE} />
          <PanelContent className="share-dashboard-dialog-component">
            {visibleLinks ? (
              <Links links={visibleLinks} hasLandingPage={hasLandingPage} />
            ) : (
              <Buttons sharing={sharing} />
            )}
          </PanelContent>
        </>
      )}
    </PanelView>
  );
});

function Buttons({ sharing }: { sharing: Sharing }) {
  const { copyLink, showsCopyButton, canTakeScreenshots, saveScreenshot, shareDashboard } = sharing;
  const texts = useTexts();
  const list = useRef<HTMLDivElement>(null);
  return (
    <div ref={list}>
      {canTakeScreenshots && (
        <ListRow
          icon="saveg.svg"
          text={texts.IDS_BTN_SAVE_S}
          onPress={() => void saveScreenshot()}
        />
      )}
      {showsCopyButton && (
        <ListRow
          icon="copyg.svg"
          text={texts.COPY_LINK}
          onPress={() => void copyLink(list.current)}
        />
      )}
      <ListRow
        icon="shareg.svg"
        text={texts.SHARE_DASHBOARD}
        onPress={() => void shareDashboard()}
      />
    </div>
  );
}

type LinksProps = { links: ShareLinks; hasLandingPage: boolean };

function Links({ links: { mobile, web }, hasLandingPage }: LinksProps) {
  const texts = useTexts();
  return (
    <div className="dashboard-links">
      {!hasLandingPage && (
        <a className="mobile-link" href={mobile}>
          {texts.MOBILE_LINK}
        </a>
      )}
      <a className="mobile-link" href={web} target="_blank" rel="noopener">
        {hasLandingPage ? web : texts.WEB_LINK}
      </a>
    </div>
  );
}
