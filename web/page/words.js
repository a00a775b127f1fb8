// The page's own texts, for the time in which the game can't show its texts.
const english = {
  loading: "Loading…",
  starting: "Starting…",
  licences: "Licences",
  again: "Try again",
  reload: "Play on",
  turn: "Turn your phone on its side, or tap here",
  noWebGl: "This browser can't draw the game: it offers no WebGL 2. Turn on hardware acceleration in its settings, or try another browser.",
  oldBrowser: "This browser is too old for the game. Update it, or try another one.",
  oldSystem: "The game needs iOS 16.4 or later.",
  homeScreen: "This browser deletes a game that rests for a week. Before you begin, add the page to your home screen (Share, then Add to Home Screen) and play there: what you play here doesn't come along.",
  forgets: "This browser deletes your progress when you don't play for a week.",
  stalled: "Nothing more comes from the game's server. Check your connection; what has come is kept.",
  noDownload: "The game couldn't be downloaded. Check your connection.",
  noSettings: "This site isn't set up yet: it doesn't say where the game's server is.",
  noStorage: "This browser doesn't let the game keep your progress. Allow this site to store data.",
  noAnswer: "This browser doesn't answer when the game asks for your progress. Close it completely, then open the game again.",
  elsewhere: "The game goes on in another tab.",
  noPicture: "The browser keeps taking the picture away from the game. Close other tabs and programs and try again in a few minutes, or restart the browser. Your progress is saved.",
  broken: "Something went wrong, and the game has stopped.",
  ended: "The game has ended.",
};

const russian = {
  loading: "Загрузка…",
  starting: "Запуск…",
  licences: "Лицензии",
  again: "Повторить",
  reload: "Продолжить",
  turn: "Поверни телефон или нажми сюда",
  noWebGl: "Этот браузер не может нарисовать игру: в нём нет WebGL 2. Включи аппаратное ускорение в настройках или попробуй другой браузер.",
  oldBrowser: "Этот браузер слишком старый для игры. Обнови его или попробуй другой.",
  oldSystem: "Для игры нужна iOS 16.4 или новее.",
  homeScreen: "Этот браузер удаляет игру, если не заходить неделю. Сначала добавь страницу на экран «Домой» (Поделиться, затем «На экран „Домой“») и играй оттуда: то, что сыграно здесь, туда не перейдёт.",
  forgets: "Этот браузер удалит твой прогресс, если не играть неделю.",
  stalled: "Загрузка остановилась. Проверь подключение; загруженное не пропадёт.",
  noDownload: "Не удалось загрузить игру. Проверь подключение.",
  noSettings: "Этот сайт ещё не настроен: не указано, где сервер игры.",
  noStorage: "Браузер не даёт игре сохранять прогресс. Разреши этому сайту хранить данные.",
  noAnswer: "Браузер не отвечает, когда игра просит твой прогресс. Закрой его полностью и открой игру снова.",
  elsewhere: "Игра продолжается в другой вкладке.",
  noPicture: "Браузер снова отключил игре графику. Закрой другие вкладки и программы и попробуй через несколько минут или перезапусти браузер. Прогресс сохранён.",
  broken: "Что-то пошло не так, и игра остановилась.",
  ended: "Игра завершена.",
};

export const language = navigator.language.startsWith("ru") ? "ru" : "en";
export const words = language === "ru" ? russian : english;
