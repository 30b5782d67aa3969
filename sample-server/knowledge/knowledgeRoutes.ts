import { nameOf } from "../Catalogue.ts";
import { findDimension } from "../company/company.ts";
import {
  type Call,
  type PublicRoutes,
  refuse,
  type SignedInCall,
  type SignedInRoutes,
} from "../routing.ts";
import { type Addition, FILES_PATH } from "./knowledge.ts";

/** Contains the superfluous markup that the editor of the web client writes. */
const GENERAL_DESCRIPTION = `<h2 style="text-align: left;"><span style="font-family: Verdana;">Welcome to Brindle &amp; Rowe</span></h2>
<div>You find the figures of <u>all our stores</u> here.&nbsp;</div><div><br></div>
<div><font color="#800000"><b>The stores in Antwerp and Porto</b></font> are on everybody's mind this
month: please add what you know to their dashboards.</div>
<img src="uploadedimages/window.svg" alt="">
<ul><li>Antwerp: new lease from March</li><li>Porto: see the <a href="uploadedimages/window.svg">shop
window</a></li></ul>
<table border="1" cellpadding="4" style="width: 480px;">
  <tbody>
    <tr><th>Store</th><th>Closed on</th></tr>
    <tr><td>Antwerp</td><td>Monday</td></tr>
    <tr><td>Porto</td><td>Sunday, Monday</td></tr>
  </tbody>
</table>
<hr><p class="normal"><i>Questions? <a href="mailto:figures@brindle.example">Write to us</a>.</i></p>`;

/** Shows and stores what users have written about the data, and about single dashboards and members. */
export const knowledgeRoutes: SignedInRoutes = {
  "kman/general": ({ baseUrl }) => ({
    description: GENERAL_DESCRIPTION,
    resources: [
      {
        id: 1,
        title: "How to use the app",
        description: "Short answers to first questions",
        isFile: false,
        fileType: "link",
        name: `${baseUrl}/help/`,
        linkUrl: `${baseUrl}/help/`,
      },
      {
        id: 2,
        title: "Window of the week",
        description: "How the shop window should look until Saturday",
        isFile: true,
        fileType: "image",
        name: "uploadedimages/window.svg",
        linkUrl: "",
      },
    ],
  }),
  "kman/dashboard": (call) => call.state.knowledge.getDashboardInformation(...findDashboard(call)),
  "kman/member": (call) => {
    const found = findMember(call);
    return { topics: found ? call.state.knowledge.listMemberTopics(...found) : [] };
  },
  "kman/update": (call) =>
    call.fields.updateType === "member" ? updateMember(call) : updateDashboard(call),
};

/** Files that users have uploaded. Browsers must not run scripts in them with the server's origin. */
export const knowledgeFiles: PublicRoutes = {
  [`${FILES_PATH}*`]: ({ state, request }: Call) => {
    const file = state.knowledge.findFile(request.path.slice(FILES_PATH.length));
    if (!file) return refuse(404, "There is no such file.");
    const headers = { "content-security-policy": "sandbox", "x-content-type-options": "nosniff" };
    return new Response(file, { headers });
  },
};

function updateDashboard(call: SignedInCall): unknown {
  const { fields, session, state } = call;
  const [id, name] = findDashboard(call);
  if (!id) return refuse(404, "This dashboard no longer exists.");
  if (fields.dashboardDescription !== undefined) {
    state.knowledge.setDashboardDescription(id, name, fields.dashboardDescription);
    return null;
  }
  const addition = readAddition(call);
  if (!addition) return refuse(400, "Please add an address or a file.");
  return state.knowledge.addToDashboard(id, name, addition, session.user.name);
}

function updateMember(call: SignedInCall): unknown {
  const found = findMember(call);
  const addition = readAddition(call);
  if (!addition) return refuse(400, "Please add an address or a file.");
  const { fields, session, state } = call;
  const topicId = Number(fields.topicId);
  const response =
    found && state.knowledge.addToMember(...found, topicId, addition, session.user.name);
  return response ? { response } : refuse(404, "This topic no longer exists.");
}

function findDashboard({ fields, state }: SignedInCall): [id: string, name: string] {
  const { id = "", sid = "" } = fields;
  const dashboard = state.catalogue.dashboards.find((each) => each.id === id);
  const path = dashboard?.path ?? state.openDashboards.get(sid)?.dashboard.path ?? "";
  return [id, nameOf(path)];
}

/** Without a dimension, the member is one of the key itself. */
function findMember({ fields, state }: SignedInCall) {
  const { dimId, hostCode, isKeyListMember, keyId } = fields;
  const isOfKey = isKeyListMember === "true" || dimId === undefined;
  const dimension = findDimension(state.company, Number(keyId), isOfKey ? -1 : Number(dimId));
  const member = dimension?.members.find((each) => each.hostCode === hostCode);
  return dimension && member && ([dimension, member] as const);
}

/** Returns undefined for a resource that has neither an address nor a file. */
function readAddition({ fields, request }: SignedInCall): Addition | undefined {
  const { commentText, resourceDescription, resourceLinkUrl, resourceTitle } = fields;
  const { file } = request;
  if (commentText !== undefined) return { comment: commentText };
  if (!file && !resourceLinkUrl) return undefined;
  return { title: resourceTitle, description: resourceDescription, link: resourceLinkUrl, file };
}
