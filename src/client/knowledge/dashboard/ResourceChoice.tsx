import { FloatingLayer } from "../../../shared/ui/floating/FloatingLayer.tsx";
import { Action } from "../../../shared/ui/panel/Actions.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { KnowledgePanel } from "../KnowledgePanel.ts";
import "./resource-choice.css";

/** Asks whether to add a photo or a link. */
export function ResourceChoice({ knowledgePanel }: { knowledgePanel: KnowledgePanel }) {
  const { addPhoto, openEditPopup, closeResourceChoice } = knowledgePanel;
  const texts = useTexts();
  return (
    <FloatingLayer
      label={texts.KMAN_ADD_RESOURCE}
      itemId="addMemberResourceDialog"
      className="resource-choice"
      onClose={closeResourceChoice}
    >
      <Action
        itemId="file"
        icon="image.svg"
        text={texts.ADD_FROM_GALLERY}
        onPress={() => void addPhoto()}
      />
      <span>{texts.OR_WIDGET_TITLE}</span>
      <Action
        itemId="url"
        icon="link.svg"
        text={texts.LINK_URL}
        onPress={() => openEditPopup("link")}
      />
    </FloatingLayer>
  );
}
