import { observer } from "mobx-react-lite";
import { Button } from "../../../shared/ui/Button.tsx";
import { IconButton } from "../../../shared/ui/Icon.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { MemberTab } from "./MemberTab.ts";
import "./member-header.css";

/** Shows the name of the member and, below it, the title of the topic or the form. */
export const MemberHeader = observer(function MemberHeader({ tab }: { tab: MemberTab }) {
  const { openAddForm, isAddFormOpen, subtitle, member, currentTopic, topics, backAction } = tab;
  const texts = useTexts();
  return (
    <>
      <h3 className="member-name" data-item-id="memberInfoName">
        {member?.name}
      </h3>
      {topics.length > 0 && (
        <div className="member-place">
          {backAction && (
            <IconButton
              data-item-id="memberInfoBackBtn"
              src="backg.svg"
              label={texts.BACK}
              onPress={backAction}
            />
          )}
          <span className="member-label" data-item-id="noMemberLabel">
            {subtitle}
          </span>
          {currentTopic && !isAddFormOpen && (
            <Button kind="text" data-item-id="memberInfoAddBtn" onPress={openAddForm}>
              {texts.IDS_BTN_ADD_A}
            </Button>
          )}
        </div>
      )}
    </>
  );
});
