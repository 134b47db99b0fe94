import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { Application } from '../shell/application';
import { installAgentTools } from '../standins/agentTools';
import { callTool, ModelServer } from '../standins/modelServer';
import { Person } from './person';

// A small window that speaks Traditional Chinese, and somebody who is shown around in it.

/** A local model that knows where the Autopilot is. */
const startModel = () =>
  ModelServer.start(({ tools, toolResults }) => {
    if (!tools.includes('highlight_component')) return '[]';
    if (toolResults.length > 0) return '按下 **Autopilot** 就能設定目標。';
    return callTool('highlight_component', { component_id: 'statusbar.autopilot-goals' });
  });

test("finding one's way", async () => {
  const model = await startModel();
  const application = new Application({ KEST_FORCE_ONBOARDING: '1' });
  onTestFinished(async () => {
    await application.dispose();
    await model.close();
  });
  installAgentTools(join(application.home, '.local/bin'));

  // The first start speaks English. She changes that, and then chooses a model and an agent.
  await application.launch('--kest-desktop');
  const lin = new Person(await application.page('kest-desktop'));
  await lin.page.setViewportSize({ width: 1024, height: 640 });
  await lin.choose('Language', '繁體中文');
  await lin.press('OpenAI 相容 API');
  await lin.write('基底 URL', model.baseUrl);
  await lin.see('已從供應商取得 3 個模型');
  await lin.press('儲存並測試模型');
  await lin.press('繼續設定代理程式');
  await lin.press('設為預設', lin.page.getByTestId('onboarding-agent-card-claude'));

  // A guided tour leads her to a web project of her own.
  await lin.press('瀏覽導覽');
  await lin.press('建立並執行您的第一個 Desktop 專案');
  await lin.pressRinged('專案中心');
  await lin.pressRinged('從範本新增專案', lin.hub);
  await lin.write('專案名稱', 'recipes', lin.hub);
  await lin.choose('應用程式形式', '桌面視窗', lin.hub);
  await lin.press('下一步');
  await lin.pressRinged('建立並加入技能', lin.hub);
  await lin.press('完成');
  await lin.press('啟動第一個代理程式終端機');
  await lin.press('建立代理程式主控台');
  await lin.see('? for shortcuts');

  // She asks the guide for the Autopilot, and presses what its ring lies on.
  await lin.press('Pelm 嚮導');
  await lin.write('詢問 Pelm 嚮導', 'Autopilot 在哪裡？');
  await lin.page.keyboard.press('Enter');
  await lin.see('標示 statusbar.autopilot-goals');
  await lin.pressRinged('Autopilot');
  await lin.see('目標報告');
  await lin.page.keyboard.press('Escape');
  await lin.press('知道了');
  await lin.press('Pelm 嚮導');

  // The dock runs the project, and a heading of its page goes to the agent with a wish.
  const panels = lin.page.locator('.status-bar-toggles');
  await lin.press('run', panels);
  await lin.press('啟動', lin.page.locator('[data-tour-target="bottom-dock"]'));
  await lin.see('結束代碼 0');
  await lin.press('inspect', panels);
  await lin.page.frameLocator('.inspect-stage iframe').getByRole('heading').click();
  await lin.write('要請代理程式變更或修正什麼？', '食譜');
  await lin.press('擷取並傳送給 #1');
  await lin.see('Answer to Inspect and update component `h1`', lin.terminal('#1'));
  await lin.see('食譜', lin.terminal('#1'));

  // Another theme reaches the terminal at once, and another key hides the sidebar.
  await lin.page.keyboard.press('Control+,');
  await lin.press('終端機 terminal');
  await lin.choose('終端機主題', 'Tokyo Night');
  await lin.press('按鍵對應與快速鍵');
  await lin.press('Ctrl+B', lin.page.getByRole('main'));
  await lin.see('按下想要的按鍵組合');
  await lin.page.keyboard.press('F7');
  await lin.press('儲存');
  await lin.see('已將 keybindings 儲存至 settings.json');
  await lin.page.keyboard.press('F7');
  await lin.page.getByText('快速操作').waitFor({ state: 'detached' });
  await lin.press('關閉', lin.page.getByRole('main'));
  const ground = lin.terminal('#1').locator('.pane-viewport');
  await expect
    .poll(() => ground.evaluate((pane) => getComputedStyle(pane).backgroundColor))
    .toBe('rgb(26, 27, 38)');
});
