/** Message when people ask for notices that the server has no gateway to send. */
export const noNoticesMessage = '服务器尚未设置通知服务，无法推送'
