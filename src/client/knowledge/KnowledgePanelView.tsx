import { observer } from "mobx-react-lite";
import { Button } from "../../shared/ui/Button.tsx";
import { Segments } from "../../shared/ui/fields/Segments.tsx";
import { SimpleHeader } from "../../shared/ui/headers/SimpleHeader.tsx";
import { PanelButtons, PanelContent, PanelTabs } from "../../shared/ui/panel/PanelParts.tsx";
import { PanelView } from "../../shared/ui/panel/PanelView.tsx";
import { useTexts } from "../../shared/ui/TextsContext.tsx";
import { DashboardTab } from "./dashboard/DashboardTab.tsx";
import { EditPopupView } from "./dashboard/EditPopupView.tsx";
import { ResourceChoice } from "./dashboard/ResourceChoice.tsx";
import type { KnowledgePanel } from "./KnowledgePanel.ts";
import { AddForm } from "./member/AddForm.tsx";
import { MemberTabView } from "./member/MemberTabView.tsx";

type Props = { knowledgePanel: KnowledgePanel };

export const KnowledgePanelView = observer(function KnowledgePanelView({ knowledgePanel }: Props) {
  const { isChoosingResource, panel, popup } = knowledgePanel;
  const texts = useTexts();
  return (
    <>
      <PanelView
        panel={panel}
        label={texts.IDS_ADM_FEATURE_KNOWLEDGE_MANAGER}
        edge="right"
        itemId="knowledgebar"
      >
        {() => <Content knowledgePanel={knowledgePanel} />}
      </PanelView>
      {isChoosingResource && <ResourceChoice knowledgePanel={knowledgePanel} />}
      {popup && <EditPopupView popup={popup} />}
    </>
  );
});

const Content = observer(function Content({ knowledgePanel }: Props) {
  const { memberTab, panel, tab } = knowledgePanel;
  const texts = useTexts();
  const isMember = tab === "memberInfoTab";
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the button below does the same. */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the button also works with the keyboard. */}
      <div onClick={panel.close}>
        <SimpleHeader title={texts.IDS_ADM_FEATURE_KNOWLEDGE_MANAGER} />
      </div>
      <Tabs knowledgePanel={knowledgePanel} />
      {isMember && memberTab.isAddFormOpen && memberTab.member ? (
        <AddForm tab={memberTab} draft={memberTab.member.draft} />
      ) : (
        <>
          <PanelContent
            key={tab}
            isFocusable
            isLoading={isMember && memberTab.member?.state === "loading"}
          >
            {isMember ? (
              <MemberTabView tab={memberTab} onOpen={knowledgePanel.openLink} />
            ) : (
              <DashboardTab knowledgePanel={knowledgePanel} />
            )}
          </PanelContent>
          <PanelButtons>
            <Button className="cancelBtn" data-item-id="cancelBtn" onPress={panel.close}>
              {texts.DONE}
            </Button>
          </PanelButtons>
        </>
      )}
    </>
  );
});

const Tabs = observer(function Tabs({ knowledgePanel: { knowledge, showTab, tab } }: Props) {
  const texts = useTexts();
  const names = {
    dashboardInfoTab: texts.KMAN_DASHBOARD_INFO,
    memberInfoTab: texts.KMAN_MEMBER_INFO,
  };
  if (knowledge.allowedTabs.length < 2) return null;
  return (
    <PanelTabs>
      <Segments
        isFullWidth
        label={texts.IDS_ADM_FEATURE_KNOWLEDGE_MANAGER}
        segments={knowledge.allowedTabs.map((value) => ({ value, text: names[value] }))}
        value={tab}
        onChange={showTab}
      />
    </PanelTabs>
  );
});
