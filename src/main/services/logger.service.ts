class LoggerService {
  info(module: string, message: string, data?: unknown): void {
    void [module, message, data];
  }

  warn(module: string, message: string, data?: unknown): void {
    void [module, message, data];
  }

  debug(module: string, message: string, data?: unknown): void {
    void [module, message, data];
  }

  error(module: string, message: string, error?: unknown): void {
    void [module, message, error];
  }
}

export const loggerService = new LoggerService();
