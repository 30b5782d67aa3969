import { SampleServer } from "../../../sample-server/SampleServer.ts";
import { startClient } from "../../../tests/startClient.ts";
import { KnowledgePanel, type KnowledgeTab } from "./KnowledgePanel.ts";

export const photo = (name = "shelf.png") => new File(["a shelf"], name, { type: "image/png" });

/** Opens a sample dashboard for a user with these rights. */
export async function openDashboard(name = "Sales Overview", rights: Record<string, boolean> = {}) {
  const server = new SampleServer();
  server.setFeatures(rights);
  const started = await startClient({ server });
  const { app } = started;
  await app.dashboards.showDashboard(`&dashboard=${name}`, { addsHistoryEntry: true });
  const { current: dashboard } = app.dashboards;
  if (!dashboard) throw new Error("The dashboard did not open.");
  const { interaction } = dashboard;
  server.forgetRequests();
  const openPanel = async (tab?: KnowledgeTab): Promise<KnowledgePanel> => {
    await interaction.openKnowledgePanel(tab);
    const panel = interaction.findOpenCard(KnowledgePanel);
    if (!panel) throw new Error("The panel did not open.");
    return panel;
  };
  const updates = () => server.requestsFor("kman/update");
  return { ...started, dashboard, interaction, openPanel, updates };
}
