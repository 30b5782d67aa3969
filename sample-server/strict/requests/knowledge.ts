import { integer, type KnownRequests, oneOf, optional, text } from "../shapes.ts";
import { form, session } from "./forms.ts";
import { id } from "./values.ts";

const knowledgeOfMember = {
  ...form,
  id: optional(id),
  sid: optional(id),
  infoType: oneOf("update"),
  updateType: oneOf("member"),
  hostCode: text,
  keyId: id,
  dimId: optional(integer),
  isKeyListMember: optional(oneOf(true)),
  topicId: id,
  memberDescription: text,
};

const knowledgeOfDashboard = { ...session, infoType: oneOf("update"), isDelete: oneOf(false) };

export const knowledge: KnownRequests = {
  "POST kman/general": {
    "notes for all": { ...session, infoType: text },
  },
  "POST kman/dashboard": {
    "notes on a dashboard": { ...session, infoType: text },
  },
  "POST kman/member": {
    "notes on a member": {
      ...session,
      infoType: text,
      hideMask: oneOf(true),
      hostCode: text,
      keyId: integer,
      // Only missing for lists of a key's own members, which no sample contains.
      dimId: integer,
      memberDescription: text,
    },
  },
  "POST kman/update": {
    "link on a dashboard": {
      ...knowledgeOfDashboard,
      resourceTitle: text,
      resourceDescription: text,
      resourceLinkUrl: text,
    },
    "comment on a dashboard": { ...knowledgeOfDashboard, commentText: text },
    "description of a dashboard": { ...knowledgeOfDashboard, dashboardDescription: text },
    "file on a dashboard": {
      resource: text,
      infoType: text,
      isDelete: oneOf(false),
      id,
      resourceTitle: text,
      resourceDescription: text,
      resourceUploadedFile: text,
    },
    "link on a member": {
      ...knowledgeOfMember,
      resourceTitle: text,
      resourceDescription: text,
      resourceLinkUrl: text,
    },
    "comment on a member": { ...knowledgeOfMember, commentText: text },
    "file on a member": {
      ...knowledgeOfMember,
      resourceTitle: text,
      resourceDescription: text,
      resourceUploadedFile: text,
    },
  },
};
