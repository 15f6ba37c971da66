/** Says which other setting decides about a tool; empty for a tool that depends on none. */
export function getInfraNote(name: string, isAvailable: boolean, isZh: boolean): string {
  const say = (en: string, zh: string) => (isZh ? zh : en);
  switch (name) {
    case 'spawn_subagent':
      return say('Controlled by the Subagent toggle (in Settings)', '由 Subagent 总开关控制（见设置）');
    case 'web_search':
      return isAvailable
        ? say('Search provider configured', '搜索 provider 已配置')
        : say('No search provider configured', '未配置搜索 provider');
    case 'generate_image':
      return isAvailable
        ? say('Image provider configured', '生图 provider 已配置')
        : say('No image provider configured', '未配置生图 provider');
    case 'capture_url':
      return say('Depends on the Inbox feature gate', '依赖 Inbox 功能门控');
    default:
      return '';
  }
}
