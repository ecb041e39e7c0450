/** Whether the local neural voice can speak. No engine speaks yet. */
export const mlxVoiceReady = async (): Promise<boolean> => false
