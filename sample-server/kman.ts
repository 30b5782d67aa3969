import type { SignedInRoutes } from "./routing.ts";

/** As the editor in the web client leaves it, with all that nobody asked it for. */
const GENERAL = `<h2 style="text-align: left;"><span style="font-family: Verdana;">Welcome to Brindle &amp; Rowe</span></h2>
<div>Figures are complete <u>up to yesterday</u>.&nbsp;</div><div><br></div>
<div><font color="#800000"><b>The stores in Antwerp and Porto</b></font> are on everybody's mind this
month: please add what you know to their dashboards.</div>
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

/** What people in the company know about the data, and about single dashboards and members. */
export const kman: SignedInRoutes = {
  "kman/general": ({ base }) => ({
    description: GENERAL,
    resources: [
      {
        id: 1,
        title: "How to use the app",
        description: "Short answers to first questions",
        isFile: false,
        fileType: "link",
        name: `${base}/help/`,
        linkUrl: `${base}/help/`,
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
  "kman/dashboard": () => ({ description: "", resources: [], comments: [] }),
  "kman/member": () => ({ topics: [] }),
};
